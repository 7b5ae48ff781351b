/*
 * Drives a pager through scripted additions and time steps, and checks which lines are on screen,
 * in what order and how strongly. Messages go in by Add, AddAtOnce or Warn. Time passes only
 * through Update, mostly by way of ShowAfter, and MakeRoom empties the pager between scenes. The
 * steps within a test build on each other, so a changed delay shifts the expectations after it.
 */
#include "windows/pager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace {

struct SeenPager : Pager {
    // Each line is followed by a space, so expected strings end in one. With 0 seconds waiting
    // lines can come up while no reading time passes.
    std::string ShowAfter(float seconds) {
        Update(seconds);
        std::string text;
        for (const Line& line : GetLines())
            text += line.text + " ";
        return text;
    }
};

} // namespace

TEST(Pager, ShowsADangerAtOnceAndNotForLong) {
    Pager pager;
    pager.Add("one\ntwo\nthree\nfour");
    pager.Warn("crash");
    EXPECT_EQ(pager.GetDanger().text, "crash");
    EXPECT_EQ(pager.GetHistory().back(), "crash");
    pager.Update(5);
    EXPECT_EQ(pager.GetDanger().text, "");
    pager.Warn("crash");
    pager.MakeRoom();
    EXPECT_EQ(pager.GetDanger().text, "") << "it has happened";
}

TEST(Pager, ShowsThreeLines) {
    SeenPager pager;
    pager.Add("one\ntwo\nthree\nfour");
    EXPECT_EQ(pager.ShowAfter(0), "one two three ");
    EXPECT_EQ(pager.ShowAfter(2.9f), "one two three ");
    // 2.9 + 0.2 = 3.1 seconds have now passed, so the fourth line gets its place between 2.9 and
    // 3.1 seconds.
    EXPECT_EQ(pager.ShowAfter(0.2f), "two three four ");
    pager.ShowAfter(12.5f);
    EXPECT_NEAR(pager.GetOpacity(), 0.5f, 0.01f);
    pager.ShowAfter(5);
    EXPECT_EQ(pager.GetOpacity(), 0);
    pager.Add("five\nsix");
    EXPECT_EQ(pager.ShowAfter(0), "five six ") << "both at once";
    EXPECT_EQ(pager.GetOpacity(), 1);
    pager.ShowAfter(16);
    pager.AddAtOnce("no target");
    EXPECT_EQ(pager.ShowAfter(0), "no target ") << "what has faded doesn't come back";
    pager.MakeRoom();
    pager.Add("seven\neight");
    // MakeRoom also drops what still waits: "seven" and "eight" had no Update and don't turn up
    // below.
    pager.MakeRoom();
    pager.Add("lost\nload");
    EXPECT_EQ(pager.ShowAfter(0), "lost load ");
    // Three lines don't fit beside the two shown, so this message waits whole, while "rocks" takes
    // the free third place.
    pager.Add("nine\nten\neleven");
    pager.AddAtOnce("rocks");
    EXPECT_EQ(pager.ShowAfter(0), "lost load rocks ") << "the others wait";
    EXPECT_EQ(pager.ShowAfter(3.1f), "nine ten eleven ") << "of the others no half stays";
    pager.MakeRoom();
    pager.Add("one\ntwo\nthree");
    pager.ShowAfter(0);
    // The three lines were shown for 0 seconds, so they give way to the answer and return after
    // it.
    pager.AddAtOnce("rocks");
    EXPECT_EQ(pager.ShowAfter(0), "rocks ");
    EXPECT_EQ(pager.ShowAfter(3.1f), "one two three ") << "nobody had read them";
    pager.Add("no gun");
    pager.AddAtOnce("no gun");
    EXPECT_EQ(pager.ShowAfter(0), "no gun ") << "though it has waited as news";
    pager.MakeRoom();
    // Five answers for three places: the last three stay, and the first two are dropped for good.
    for (const char* answer : {"no shield", "no fire", "no target", "no dock", "no wing"})
        pager.AddAtOnce(answer);
    EXPECT_EQ(pager.ShowAfter(0), "no target no dock no wing ");
    pager.AddAtOnce("no wing");
    EXPECT_EQ(std::ranges::count(pager.GetHistory(), "no wing"), 1) << "it only blinks again";
    EXPECT_EQ(pager.ShowAfter(3.1f), "no target no dock no wing ") << "the first ones don't come again";
    pager.MakeRoom();
    pager.Add("news");
    for (int i = 0; i < 3; ++i)
        pager.Add("saved");
    EXPECT_EQ(pager.ShowAfter(0), "news saved ") << "once is enough";
    pager.ShowAfter(11);
    // The repetition adds no line but starts the fading anew, so the opacity is back at 1 after 11
    // seconds.
    for (int i = 0; i < 2; ++i)
        pager.Add("saved");
    EXPECT_EQ(pager.ShowAfter(0), "news saved ") << "it fades no more";
    EXPECT_EQ(pager.GetOpacity(), 1);
}

TEST(Pager, KeepsLongestWhatPeopleSay) {
    SeenPager pager;
    pager.Add("saved", Pager::Remark);
    pager.Add("broken");
    pager.Add("order", Pager::Speech);
    EXPECT_EQ(pager.ShowAfter(0), "order broken saved ");
    pager.Add("lost");
    EXPECT_EQ(pager.ShowAfter(2), "order broken saved ") << "nobody has read it yet";
    EXPECT_EQ(pager.ShowAfter(2), "order broken lost ");
    pager.Add("joke", Pager::Speech);
    pager.Add("advice", Pager::Speech);
    EXPECT_EQ(pager.ShowAfter(4), "order joke advice ");
    pager.Add("burning");
    EXPECT_EQ(pager.ShowAfter(3), "joke advice burning ") << "everybody has read the first one by now";
    pager.Add("joke", Pager::Speech);
    EXPECT_EQ(pager.ShowAfter(4), "advice burning joke ") << "it isn't said twice, but is the newest again";
    // Short lines gave way after 3.1 seconds above; a hundred characters hold their place past 4.9
    // and are gone at 5.1.
    const std::string speech(100, 'x');
    SeenPager other;
    for (const std::string& text : {speech, std::string("yes"), std::string("no"), std::string("well")})
        other.Add(text, Pager::Speech);
    EXPECT_EQ(other.ShowAfter(0), speech + " yes no ");
    EXPECT_EQ(other.ShowAfter(4.9f), speech + " yes no ") << "it takes longer to read";
    EXPECT_EQ(other.ShowAfter(0.2f), "yes no well ");
    pager.Add("the panel\nand the map");
    EXPECT_EQ(pager.ShowAfter(8.1f), "joke the panel and the map ")
        << "its end doesn't push out its beginning";
}

TEST(Pager, LeavesOutWhatIsOverBeforeAnybodyCouldReadIt) {
    SeenPager pager;
    bool isBroken = true, burns = true;
    const Pager::Condition whileBroken = [&] { return isBroken; };
    pager.Add("one\ntwo\nthree", Pager::Speech);
    pager.ShowAfter(0);
    pager.Add("a gun is broken", Pager::News, whileBroken);
    pager.Add("fire", Pager::News, [&] { return burns; });
    // The condition holds a reference to this variable. It turns false while the message still
    // waits behind three lines, so the message is skipped when its turn comes.
    isBroken = false;
    EXPECT_EQ(pager.ShowAfter(8.1f), "fire ");
    burns = false;
    EXPECT_EQ(pager.ShowAfter(1), "fire ") << "he may be reading it";
    // The history counts messages, not lines: three calls of Add make three entries, the skipped
    // one among them.
    EXPECT_EQ(pager.GetHistory().size(), 3u) << "it was so";
}
