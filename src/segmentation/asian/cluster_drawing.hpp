#pragma once

#include <filesystem>

namespace ocr_asian {

class AsianBasicSegmentedText;
class ClusterTree;

// As a Dia diagram: a box for each merged cluster, an image for each atom.
void draw_cluster_tree(const std::filesystem::path& path, const AsianBasicSegmentedText& text, const ClusterTree& tree);

}
