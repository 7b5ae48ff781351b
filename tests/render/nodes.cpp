/*
 * Checks how nodes are linked, culled, drawn and hit. Small trees are built by hand: witnesses in
 * them write their name, place and light state into one string when drawn, and flat triangles
 * stand at known heights to be hit. Places add up from the root downwards, so the expected numbers
 * are sums along the way. A tree is changed step by step and asked the same question again, so the
 * order of steps within a test matters.
 */
#include "engine/render/nodes.h"
#include "engine/render/frustum.h"
#include "tests/support/drawing.h"

#include <limits>
#include <memory>

namespace {

// Says where it was drawn, and with how many lamps.
class Witness : public N5tNode {
public:
    Witness(const char* name, std::string& seen)
        : N5tNode(0, name, {}, 1)
        , seen(seen) {}

    void Draw(DWORD = 0, DrawExtra = {}) override {
        N5mMatrix world;
        DevGetTransform(TransformWorld, world);
        BOOL lamp = 0;
        DevGetDevice()->GetLightEnable(0, &lamp);
        seen += std::string(name) + std::to_string(static_cast<int>(world.t.x)) + (lamp ? "* " : " ");
    }

private:
    std::string& seen;
};

N5mMatrix MovedBy(float x, float y = 0, float z = 0) {
    N5mMatrix matrix;
    return matrix.TranslationXYZ(x, y, z);
}

std::string Order(const N5tNode& parent) {
    std::string names;
    for (N5tNode* node = parent.firstChild; node; node = node->next) {
        EXPECT_EQ(node->parent, &parent);
        // Walking by next alone would not show a wrong link back, so each node must also follow
        // from its previous one, or from the parent if it is the first.
        EXPECT_EQ(node->previous ? node->previous->next : parent.firstChild, node);
        names += std::string(node->name);
    }
    return names;
}

// A horizontal triangle round the origin, seen from above.
N5tDummy* Floor(const char* name, float height) {
    return new N5tDummy(name, {0, height, 0}, 20, {{{0, 1, 2}}},
                        {{-10, height, -10}, {10, height, -10}, {0, height, 10}});
}

} // namespace

TEST(Nodes, MoveWithTheSiblingsBehindThem) {
    N5tGrop a("a", {}, 0), b("b", {}, 0);
    N5tNode* nodes[5];
    for (int i = 0; i < 5; ++i) {
        nodes[i] = new N5tGrop(std::string(1, static_cast<char>('1' + i)), {}, 0);
        nodes[i]->AttachTo(&a);
    }
    EXPECT_EQ(Order(a), "12345");
    // AttachTo and InsertAfter take along the siblings behind a node: 5 follows 4 to b, then 3
    // follows 2.
    nodes[3]->AttachTo(&b);
    EXPECT_EQ(Order(a) + "|" + Order(b), "123|45");
    nodes[1]->InsertAfter(nodes[3]);
    EXPECT_EQ(Order(a) + "|" + Order(b), "1|4235");
    // Detach takes out 4 alone, and 2, 3 and 5 close up.
    nodes[3]->Detach();
    EXPECT_EQ(Order(b), "235");
    delete nodes[2];
    EXPECT_EQ(Order(b), "25");
    nodes[3]->AttachTo(nodes[1]);
    EXPECT_EQ(b.FindByName("4"), nodes[3]);
    EXPECT_EQ(b.FindByName("b"), &b);
    EXPECT_EQ(b.FindByName("B"), nullptr);
    // With no node to stand behind, 2 leaves its parent, again with 5 behind it.
    nodes[1]->InsertAfter(nullptr);
    EXPECT_EQ(Order(b), "");
    EXPECT_EQ(nodes[1]->next, nodes[4]);
    delete nodes[4];
    delete nodes[1];
}

TEST(Frustum, TellsWhichPlanesASphereHasPassed) {
    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, 1.5707963, 1, 1, 100); // as wide as it is deep
    N5tFrustum frustum;
    frustum.Build(MovedBy(0, 0, 10), projection, true);
    // The eye is at z -10 and sees 45 degrees to each side, so the view reaches x 10 at the
    // origin. A result of 0 means outside, 0x3F that all six planes were passed; 0x80 marks a
    // sphere that cuts a plane, whose bit is then missing: 0xBE lacks bit 0, the right one. At x
    // 12 the sphere is 2 / 1.414 = 1.41 from that plane, more than its radius. A plane in the mask
    // counts as passed without a test.
    constexpr struct {
        N5mVector centre;
        float radius;
        int mask, expected;
    } cases[] = {
        {{0, 0, 0}, 1, 0, 0x3F},     // ten before the camera
        {{10, 0, 0}, 1, 0, 0xBE},    // on the right edge
        {{-10, 0, 0}, 1, 0, 0xBD},   // on the left one
        {{0, 10, 0}, 1, 0, 0xBB},    // on the upper one
        {{0, 0, 90}, 1, 0, 0xAF},    // at the end
        {{12, 0, 0}, 1, 0, 0},       // outside
        {{12, 0, 0}, 1, 0x01, 0x3F}, // but nobody asked
        {{0, 0, -12}, 1, 0, 0},      // behind the camera
        {{0, 0, 500}, 1, 0x3F, 0x3F}, {{0, 0, 0}, 1000, 0, 0x80},
    };
    for (const auto& [centre, radius, mask, expected] : cases)
        EXPECT_EQ(frustum.TestSphere(centre, radius, static_cast<std::uint8_t>(mask)), expected)
            << centre.x << " " << centre.y << " " << centre.z << " radius " << radius;
    EXPECT_EQ(frustum.eye, N5mVector(0, 0, -10));
}

class NodesDrawn : public Drawing {};

TEST_F(NodesDrawn, ShowWhatIsOnSelectedAndInView) {
    N5mMatrix projection;
    N5mMatrix::Orthographic(projection, 100, 1, -50, 50);
    DevSetTransform(TransformView, {});
    DevSetTransform(TransformProjection, projection);

    std::string seen;
    N5tGrop root("root", {}, 100);
    root.local = MovedBy(1);
    auto* group = new N5tGrop("group", {}, 1);
    auto* choice = new N5tSwitch("choice", {}, 1);
    auto* lamp = new N5tLight("lamp", {}, 1, {});
    auto* call = new N5tCall("call", {}, 1, "group");
    lamp->light.Type = D3DLIGHT_DIRECTIONAL;
    lamp->light.Direction = {0, 0, 1};
    group->local = MovedBy(10);
    call->local = MovedBy(20);
    for (N5tNode* node : std::initializer_list<N5tNode*>{group, choice, lamp, call})
        node->AttachTo(&root);
    (new Witness("a", seen))->AttachTo(group);
    (new Witness("b", seen))->AttachTo(choice);
    (new Witness("c", seen))->AttachTo(choice);
    (new Witness("d", seen))->AttachTo(lamp);
    (new Witness("never", seen))->AttachTo(call);

    const auto drawn = [&](DWORD flags = 0) {
        seen.clear();
        DevPushWorldMatrix(N5mMatrix(), 0);
        root.Draw(flags);
        DevPopWorldMatrix();
        return seen;
    };
    // Nothing is selected and the call has no target yet, so only a and d are drawn: a at 1 + 10,
    // d at 1 under the lit lamp, which the star shows.
    EXPECT_EQ(drawn(), "a11 d1* ");
    choice->selection = 2;
    call->target = group;
    lamp->on = 0;
    // Selections count from 1, so 2 shows c. The call draws group from its own place, 1 + 20 + 10
    // = 31, and a lamp that is off still draws its children.
    EXPECT_EQ(drawn(), "a11 c1 d1 a31 ");
    choice->selection = 3;
    lamp->enabled = 0;
    EXPECT_EQ(drawn(), "a11 a31 ");
    group->local = MovedBy(45); // its second place is outside
    // The view reaches 50 to each side: a at 46 is inside, its second place at 1 + 20 + 45 = 66 is
    // not.
    EXPECT_EQ(drawn(), "a46 ");
    EXPECT_EQ(drawn(DrawUnculled), "a46 a66 ");
    call->target = &root; // a circle
    EXPECT_EQ(drawn(), "a46 ");
}

TEST(Hits, AreTheNearestInTheCallersSpace) {
    N5tGrop root("root", {}, 100);
    root.local = MovedBy(100);
    auto* turned = new N5tGrop("turned", {}, 50);
    turned->local.RotationZ(3.14159265 / 2).t = {50, 0, 0}; // its floors are walls that face to the left
    Floor("low", 0)->AttachTo(&root);
    Floor("high", 3)->AttachTo(&root);
    Floor("wall", 0)->AttachTo(turned);
    turned->AttachTo(&root);
    auto* choice = new N5tSwitch("choice", {}, 50);
    Floor("roof", 20)->AttachTo(choice);
    choice->AttachTo(&root);
    EXPECT_TRUE(root.UpdateCollisionFlags());

    // From above, both floors lie on the way and the one at 3 is nearer. From below, the normal
    // still points up: it does not turn to the side the segment came from. The triangle is only
    // 0.5 wide on each side at z 9, so a point 9 from its middle misses. A ball gives the point it
    // touched, not its centre; with a radius of 1 and an end at 4.5 it gets down to 3.5 and
    // misses.
    constexpr struct {
        const char* what;
        N5mVector from, to;
        float radius;
        bool hit;
        N5mVector point, normal;
    } cases[] = {
        {"from above", {100, 10, 0}, {100, -10, 0}, 0, true, {100, 3, 0}, {0, 1, 0}},
        {"from below", {100, -10, 0}, {100, 10, 0}, 0, true, {100, 0, 0}, {0, 1, 0}},
        {"just touching", {100, 10, 0}, {100, 3, 0}, 0, true, {100, 3, 0}, {0, 1, 0}},
        {"too short", {100, 10, 0}, {100, 3.5f, 0}, 0, false, {}, {}},
        {"beside", {109, 10, 9}, {109, -10, 9}, 0, false, {}, {}},
        {"along the floor", {90, 3, 0}, {110, 3, 0}, 0, false, {}, {}},
        {"against the wall", {130, 5, 0}, {170, 5, 0}, 0, true, {150, 5, 0}, {-1, 0, 0}},
        {"a ball", {100, 10, 0}, {100, -10, 0}, 1, true, {100, 3, 0}, {0, 1, 0}},
        {"a ball that stops before", {100, 10, 0}, {100, 4.5f, 0}, 1, false, {}, {}},
        {"a ball against the wall", {130, 5, 0}, {170, 5, 0}, 2, true, {150, 5, 0}, {-1, 0, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // A miss must leave point as it was, so it starts with a value that no hit here gives.
        N5mVector point{-1, -1, -1}, normal;
        N5tNode* node = c.radius == 0
                            ? root.IntersectSegment(c.from, c.to, point, normal, N5mMatrix())
                            : root.IntersectSweptSphere(c.from, c.to, c.radius, point, normal, N5mMatrix());
        // The answer is the node that was asked, not the floor below it that was hit.
        EXPECT_EQ(node, c.hit ? &root : nullptr);
        EXPECT_LT((point - (c.hit ? c.point : N5mVector{-1, -1, -1})).Length(), 1e-4f)
            << point.x << " " << point.y << " " << point.z;
        EXPECT_LT((normal - c.normal).Length(), 1e-4f) << normal.x << " " << normal.y << " " << normal.z;
    }

    const auto hits = [&](float x) {
        N5mVector point, normal;
        return root.IntersectSegment({x, 25, 0}, {x, 15, 0}, point, normal, N5mMatrix()) != nullptr;
    };
    EXPECT_FALSE(hits(100));
    choice->selection = 1;
    EXPECT_TRUE(hits(100));
    // A call is drawn in its own place, but hit where its target stands.
    choice->selection = 0;
    auto* call = new N5tCall("call", {}, 50, "roof");
    call->local = MovedBy(30);
    call->target = choice->firstChild;
    call->AttachTo(&root);
    EXPECT_TRUE(root.UpdateCollisionFlags());
    EXPECT_TRUE(hits(100));
    EXPECT_FALSE(hits(130));
    call->target = &root;
    EXPECT_TRUE(root.UpdateCollisionFlags()); // comes back from the circle
    EXPECT_FALSE(hits(100));
}

// Also when the first of all corners is.
TEST(Hits, MissOnlyDamagedTriangles) {
    const float broken = std::numeric_limits<float>::quiet_NaN();
    // Comparisons with NaN are false, so bounds that start from corner 0 could stay broken and
    // lose the second triangle, which is whole.
    const N5tDummy floor("floor", {}, 20, {{{0, 2, 3}}, {{1, 2, 3}}},
                         {{broken, broken, broken}, {-10, 0, -10}, {10, 0, -10}, {0, 0, 10}});
    N5mVector point, normal;
    EXPECT_TRUE(floor.CollideSegment({0, 5, 0}, {0, -5, 0}, point, normal));
    EXPECT_TRUE(floor.CollideSweptSphere({0, 5, 0}, {0, -5, 0}, 1, point, normal));
    EXPECT_EQ(point, N5mVector(0, 0, 0));
    // The damage must not turn a clear miss into a hit either.
    EXPECT_FALSE(floor.CollideSegment({20, 5, 0}, {20, -5, 0}, point, normal));
}
