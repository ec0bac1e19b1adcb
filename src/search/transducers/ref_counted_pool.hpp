#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <utility>

namespace common {

class VirtualRefCounter;

// What a handle knows of its element.
struct RefCountedSlot
{
	VirtualRefCounter* pool = nullptr;
	std::size_t hash = 0;
	std::int32_t nb_references = 0;
	RefCountedSlot* next_free = nullptr;
};

// A pool as its handles see it.
class VirtualRefCounter
{
public:
	virtual ~VirtualRefCounter() = default;
	virtual void destroy(RefCountedSlot& slot) noexcept = 0; // its last handle is gone
	virtual bool equal(const RefCountedSlot& a, const RefCountedSlot& b) const = 0;
};

// Keeps an element of a pool alive. Handles are equal when their elements are; only those of one pool may be compared.
// The tag keeps apart what must not be mixed up. The pool must outlive its handles.
template <class Tag>
class RefCountedID
{
public:
	RefCountedID() = default; // empty
	explicit RefCountedID(RefCountedSlot& held) : slot(&held) { ++slot->nb_references; }
	RefCountedID(const RefCountedID& other) : slot(other.slot)
	{
		if (slot != nullptr)
			++slot->nb_references;
	}
	RefCountedID(RefCountedID&& other) noexcept : slot(std::exchange(other.slot, nullptr)) {}
	RefCountedID& operator=(RefCountedID other) noexcept
	{
		std::swap(slot, other.slot);
		return *this;
	}
	~RefCountedID()
	{
		if (slot != nullptr && --slot->nb_references == 0)
			slot->pool->destroy(*slot);
	}

	bool is_empty() const { return slot == nullptr; }
	std::size_t hash() const { return slot == nullptr ? 0 : slot->hash; }
	const RefCountedSlot& get_slot() const { return *slot; }

	friend bool operator==(const RefCountedID& a, const RefCountedID& b)
	{
		if (a.slot == b.slot)
			return true;
		return a.slot != nullptr && b.slot != nullptr && a.slot->hash == b.slot->hash && a.slot->pool->equal(*a.slot, *b.slot);
	}

private:
	RefCountedSlot* slot = nullptr;
};

// Elements that live as long as a handle to them. They never move, so a reference holds while a handle does.
// Equal elements aren't shared: each has a slot of its own.
template <class Tag, class Element>
class RefCountedPool final : public VirtualRefCounter
{
public:
	RefCountedPool() = default;
	RefCountedPool(const RefCountedPool&) = delete;
	RefCountedPool& operator=(const RefCountedPool&) = delete;

	// Equal elements need equal hashes; 0 does for what is never a key.
	RefCountedID<Tag> make_handle(Element element, std::size_t hash = 0)
	{
		Slot& slot = take_slot();
		slot.element = std::move(element);
		slot.hash = hash;
		++nb_used;
		return RefCountedID<Tag>(slot);
	}

	const Element& operator[](const RefCountedID<Tag>& handle) const { return element_of(handle.get_slot()); }

	void destroy(RefCountedSlot& slot) noexcept override
	{
		static_cast<Slot&>(slot).element = Element();
		slot.next_free = std::exchange(first_free, &slot);
		if (--nb_used == 0 && slots.size() > max_nb_kept)
			give_memory_back();
	}
	bool equal(const RefCountedSlot& a, const RefCountedSlot& b) const override { return element_of(a) == element_of(b); }

private:
	struct Slot : RefCountedSlot
	{
		Element element{};
	};

	static constexpr std::size_t max_nb_kept = 4096; // slots of a pool that nothing uses

	void give_memory_back() noexcept
	{
		first_free = nullptr;
		slots.clear();
	}

	static const Element& element_of(const RefCountedSlot& slot) { return static_cast<const Slot&>(slot).element; }

	// The one freed last comes first: it is still in the processor's cache.
	Slot& take_slot()
	{
		if (first_free != nullptr)
			return static_cast<Slot&>(*std::exchange(first_free, first_free->next_free));
		Slot& slot = slots.emplace_back();
		slot.pool = this;
		return slot;
	}

	std::deque<Slot> slots;
	RefCountedSlot* first_free = nullptr;
	std::size_t nb_used = 0;
};

}

template <class Tag>
struct std::hash<common::RefCountedID<Tag>>
{
	std::size_t operator()(const common::RefCountedID<Tag>& handle) const noexcept { return handle.hash(); }
};
