#include "foundation/util/text_error.hpp"
#include "results/interfaces/ocr_engine.hpp"

#include <gtest/gtest.h>

#include <functional>

namespace {

std::string text_thrown_by(const std::function<void()>& call)
{
	try {
		call();
	} catch (const common::TextError& error) {
		return error.what();
	}
	return {};
}

// Provides nothing but what an engine has to.
class BareEngine : public ocr::OCREngine
{
public:
	std::shared_ptr<common::RessourcesManager> create_ressources_manager() const override
	{
		return std::make_shared<common::RessourcesManager>();
	}
	void attach_ressources(const std::vector<std::filesystem::path>& /*search_path*/, common::RessourcesManager& manager) override
	{
		attached = &manager;
	}
	std::string get_class_name() const override { return "BareEngine"; }
	std::int32_t get_nb_languages() const override { return 0; }
	common::LanguageTag get_nth_language(std::int32_t /*n*/) const override { return common::LanguageTag::NOLANGUAGE; }
	std::shared_ptr<ocr::OCRResult> read(
		const common::Image& /*image*/, common::ProgressMonitor& /*monitor*/, ocr::MetaData& /*metadata*/) override
	{
		return nullptr;
	}
	void set_text_direction(common::TextDirection /*direction*/) override {}

	const common::RessourcesManager* attached = nullptr;
};

TEST(OCREngineTest, WhatAnEngineCannotDoCanStillBeSwitchedOff)
{
	BareEngine engine;
	EXPECT_NO_THROW(engine.set_deskew(false));
	EXPECT_NO_THROW(engine.set_auto_orientation(false));
	EXPECT_NO_THROW(engine.set_undithering(false));
	EXPECT_NO_THROW(engine.set_despeckle(7, 0));

	EXPECT_EQ(text_thrown_by([&] { engine.set_deskew(true); }), "set_deskew is not implemented for your engine.");
	EXPECT_EQ(text_thrown_by([&] { engine.set_despeckle(0, 1); }), "set_despeckle is not implemented for your engine.");
	EXPECT_EQ(text_thrown_by([&] { engine.clone(); }), "the function clone() is not implemented for class BareEngine");
}

TEST(OCREngineTest, EnginesShareTheManagerOfTheirHolder)
{
	BareEngine first;
	BareEngine second;
	std::shared_ptr<common::RessourcesManager> holder;
	first.init_ressources({}, holder);
	const auto manager = holder;
	second.init_ressources({}, holder);

	ASSERT_NE(manager, nullptr);
	EXPECT_EQ(holder, manager);
	EXPECT_EQ(first.attached, manager.get());
	EXPECT_EQ(second.attached, manager.get());
}

}
