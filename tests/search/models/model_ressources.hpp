#pragma once

#include "search/models/model_ressources.hpp"
#include "serialization/model_file_writer.hpp"
#include "tests/support/files.hpp"

#include <string>

// Lets a model attach to a ressource through a file, as it does in an engine.
template <class Model, class Ressource>
void attach(Model& model, Ressource& ressource)
{
	const test_support::TemporaryFolder folder;
	const std::string file = "ressource.bin";
	common::write_ressource_file(folder.path / file, ressource);
	ocr::ModelRessourcesManager manager;
	model.attach_ressources({folder.path}, manager);
}
