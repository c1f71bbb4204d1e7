/*
 * Checks property trees by writing them as short texts. Parse builds a tree from such a text, a
 * test changes it through the FPropList methods, and Show turns it back into text for comparison
 * while it verifies the links between the nodes. Deleting a root frees its descendants, so the
 * tests hold only the root that Tree returns.
 */
#include "Library/lib_Strings/Src/FPropTree.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {

// A tree as a text: name{pair=value,...}(child,child). It checks the links back and up on its way.
std::string Show(const FPropList* node) {
    std::string text = node->GetName().GetASCIIString();
    for (FPropPair* pair = node->GetPropPairs(); pair; pair = pair->GetNext()) {
        text += pair == node->GetPropPairs() ? '{' : ',';
        text.append(pair->GetName().GetASCIIString()).append("=").append(pair->GetValue().GetASCIIString());
        if (!pair->GetNext()) text += '}';
    }
    const FPropList* previous = nullptr;
    for (FPropList* child = node->GetFirstChild(); child; child = child->GetNextSibling()) {
        EXPECT_EQ(child->GetParent(), node);
        EXPECT_EQ(child->GetPrevSibling(), previous);
        text += previous ? ',' : '(';
        text += Show(child);
        previous = child;
    }
    if (previous) text += ')';
    return text;
}

// Reads a tree in the form that Show writes.
FPropList* Parse(const char*& text, FPropList* parent) {
    auto word = [&text] {
        std::string read;
        while (*text && !strchr("{}(),=", *text)) read += *text++;
        return read;
    };
    // A node made with a parent joins the end of its children, so the parent owns it and the
    // pointer need not be kept.
    auto* node = new FPropList(parent, word().c_str());
    if (*text == '{') {
        do {
            // The first step skips the brace or comma, the second the equals sign; declarators are
            // evaluated from left to right, so the name is read first.
            std::string name = (++text, word()), value = (++text, word());
            node->AddPropPair(name.c_str(), value.c_str());
        } while (*text == ',');
        ++text;
    }
    if (*text == '(') {
        do Parse(++text, node);
        while (*text == ',');
        ++text;
    }
    return node;
}

std::unique_ptr<FPropList> Tree(const char* text) { return std::unique_ptr<FPropList>(Parse(text, nullptr)); }

TEST(FPropList, KeepsPairsInOrderAndFindsTheFirst) {
    auto node = Tree("n{x=1,y=2,x=3}");
    FPropPair* pair = node->GetPropPair("x");
    EXPECT_TRUE(pair->GetValue() == "1");
    EXPECT_TRUE(node->RemovePropPair(pair));
    // Removal resets the caller's pointer; a pair of another node, further down, is refused and
    // its pointer left alone.
    EXPECT_EQ(pair, nullptr);
    EXPECT_EQ(node->GetPropPair("X"), nullptr);
    pair = node->GetPropPair("x");
    EXPECT_TRUE(node->RemovePropPair(pair));
    node->AddPropPair("z", "4");
    EXPECT_EQ(Show(node.get()), "n{y=2,z=4}");

    auto other = Tree("o{y=5}");
    pair = other->GetPropPairs();
    EXPECT_FALSE(node->RemovePropPair(pair));
    EXPECT_NE(pair, nullptr);
}

TEST(FPropList, CopiesPairsAlsoFromItself) {
    auto node = Tree("n{a=1,b=2}");
    // Copies go to the end of the list being read, so the copying has to stop at the pairs that
    // were there before.
    node->CopyPropPairs(node.get());
    node->CopyPropPairs(nullptr);
    EXPECT_EQ(Show(node.get()), "n{a=1,b=2,a=1,b=2}");

    node = Tree("n{a=1,b=2}");
    // The copied a and b land between the old a and the old b, and the later c must still find the
    // end.
    node->GetPropPairs()->AddCopyOfPropPairsAfterThis(node->GetPropPairs());
    node->AddPropPair("c", "3");
    EXPECT_EQ(Show(node.get()), "n{a=1,a=1,b=2,b=2,c=3}");
}

TEST(FPropList, ClonesDeeplyAlsoUnderItself) {
    int before = FPropList::GetNumAllocedPropLists();
    {
        auto node = Tree("n{a=1,b=2}(x{c=3},y(z))");
        std::unique_ptr<FPropList> clone(node->CreateClone());
        EXPECT_EQ(Show(clone.get()), Show(node.get()));
        EXPECT_EQ(clone->GetParent(), nullptr);

        node = Tree("n(x)");
        node->AddChildPropList(node.get());
        EXPECT_EQ(Show(node.get()), "n(x,n(x))");
        // Four for the clone, and four for the new tree, n(x) with a copy of itself; the nodes of
        // the first tree are gone since node was reassigned.
        EXPECT_EQ(FPropList::GetNumAllocedPropLists(), before + 4 + 4);
    }
    EXPECT_EQ(FPropList::GetNumAllocedPropLists(), before);
}

TEST(FPropList, RemovesAndRaisesDescendants) {
    auto node = Tree("root(a(g(x,y)),g(g(w),z),b)");
    node->RaiseNamedDescendants("g");
    // The inner g takes the place of the outer one and stays, since a raised child is not raised
    // again.
    EXPECT_EQ(Show(node.get()), "root(a(x,y),g(w),z,b)");
    node->RemoveAllNamedDescendants("g");
    node->RemoveAllNamedDescendants("x");
    EXPECT_EQ(Show(node.get()), "root(a(y),z,b)");

    FPropList* child = node->GetFirstChild()->GetNextSibling();
    FPropList::DeleteFPropList(child);
    EXPECT_EQ(child, nullptr);
    EXPECT_TRUE(node->GetFirstChild()->RaiseChildrenKillParent()->GetName() == "y");
    child = node->GetFirstChild()->GetNextSibling();
    // b has no children to take its place, so it just goes and there is nothing to return.
    EXPECT_EQ(child->RaiseChildrenKillParent(), nullptr);
    new FPropList(node.get(), "last");
    EXPECT_EQ(Show(node.get()), "root(y,last)");
}

TEST(FPropList, ConditionalDirectives) {
    // Directives take effect in reading order: a name holds for what follows its define, including
    // deeper levels, but not outside the parent of the define. An ifdef that applies gives way to
    // its children, one without a Name stays as it is, and names are case-sensitive.
    struct {
        const char *tree, *result;
    } const cases[] = {
        {"r(xi:define{Name=A},xi:ifdef{Name=A}(p),xi:ifndef{Name=A}(q),xi:ifdef{Name=B}(r))", "r(xi:define{Name=A},p)"},
        {"r(xi:ifdef{Name=A}(p),xi:define{Name=A})", "r(xi:define{Name=A})"},
        {"r(xi:ifdef{Name=given}(p),xi:ifdef{Name=Given}(q))", "r(p)"},
        {"r(xi:ifdef(p))", "r(xi:ifdef(p))"},
        {"r(xi:ifndef{Name=A}(xi:define{Name=A},p),xi:ifdef{Name=A}(q))", "r(xi:define{Name=A},p,q)"},
        {"r(s(xi:define{Name=A}),xi:ifdef{Name=A}(p),t)", "r(s(xi:define{Name=A}),t)"},
        {"r(xi:define{Name=A},s(t(xi:ifdef{Name=A}(p))))", "r(xi:define{Name=A},s(t(p)))"},
    };
    for (const auto& [text, result] : cases) {
        auto tree = Tree(text);
        FArray<FUnicodeStr> defined;
        defined.Add("given");
        EXPECT_TRUE(tree->PerformConditionalDirectives(defined));
        EXPECT_EQ(Show(tree.get()), result);
        // Names defined in the tree are taken off again at the end, leaving the one given.
        EXPECT_EQ(defined.GetSize(), 1u);
    }
}

}  // namespace
