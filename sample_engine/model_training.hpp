#pragma once

#include "sample_engine/glyph_samples.hpp"

#include <vector>

namespace sample {

// One model for each character, in the order of the samples, and weights of the features that all models share.
struct TrainedModels
{
	std::vector<Features> means;
	Features weights{};
	std::vector<double> mean_distances{}; // of the samples from their own model, as the recogniser measures them
};

TrainedModels train_models(const std::vector<CharacterSamples>& characters);

}
