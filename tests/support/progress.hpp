#pragma once

#include "foundation/util/progress_monitors.hpp"

#include <vector>

namespace test_support {

inline std::vector<double> list_progress(const common::TestProgressMonitor& monitor)
{
	std::vector<double> progress;
	for (const common::TestProgressRecord& record : monitor.get_records())
		progress.push_back(record.progress);
	return progress;
}

}
