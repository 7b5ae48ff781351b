/*
 * Runs one talk between the player and a character, in a room or over the phone, through the nodes
 * of a script table. Update moves it on: Speak gives out the node's line, Listening waits for its
 * sound or reading time, and Decide ends the talk, goes to the next node or offers answers. While
 * Choosing it waits for SelectAnswer or a timeout. End takes effect once, has KeepWord post the
 * events still owed, and leaves the character the node for his next talk.
 */
#include "people/dialog.h"

#include "engine/core/random.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "objects/flight/dynamic_ship.h"
#include "people/characters.h"
#include "people/direct_phone.h"
#include "people/phone.h"
#include "platform/log.h"
#include "world/read_values.h"

#include <algorithm>
#include <span>

namespace {

constexpr char FirstNode[] = "__default";
constexpr char NextNode[] = "__again"; // for a player who has heard the first one

N5String ReadText(const N5cHandle& table, const char* member) {
    const N5cHandle value = FindMember(table, member);
    return value ? value.GetString() : N5String();
}
bool ReadFlag(const N5cHandle& table, const char* member) {
    const N5cHandle value = FindMember(table, member);
    return value && value->IsTrue();
}
constexpr char SwitchAtOnce[] = "immidate", SwitchLater[] = "delayed"; // written so in all dialogs

StateSwitch ReadSwitch(const N5cHandle& node, const char* member) {
    const N5String word = ReadText(node, member);
    // A missing or unknown word means WhenReady; NoteMistakes reports the unknown ones.
    return word == SwitchAtOnce  ? StateSwitch::AtOnce
           : word == SwitchLater ? StateSwitch::Later
                                 : StateSwitch::WhenReady;
}

constexpr std::string_view NodeMembers[] = {
    "character", "text",     "skipText",  "sound",          "video",           "id",     "prompt", "hidden",
    "once",      "preState", "postState", "preStateSwitch", "postStateSwitch", "answers"};
constexpr std::string_view AnswerMembers[] = {"name", "probability", "timeout"};

void NoteUnread(const N5cHandle& table, std::span<const std::string_view> read, const std::string& whose,
                const std::string& node) {
    for (std::uint32_t i = 0; i < table.Count(); ++i)
        if (const std::string member(table.KeyAt(i).GetString()); !std::ranges::count(read, member))
            LogOnce(whose + "has '" + member + "' in " + node + ", which nothing reads");
}

} // namespace

Dialog::Dialog(CharactersEnum& people, Character& character)
    : people(people)
    , character(&character)
    , room(character.GetRoom())
    , table(character.GetDialog()) {
    const N5String& left = character.persona.dialogNode;
    // A copy, since GoTo writes the persona's node, to which `left` refers. A saved node that the
    // table lacks is given up for the first one.
    const N5String begin = FindNode(left) ? left : N5String(FirstNode);
    // Both flags are false at "__default", only isFirstHeard is true at "__again", and both are
    // true at another saved node.
    isFirstHeard = begin != FirstNode;
    hasAnswered = isFirstHeard && begin != NextNode; // before the game was saved
    NoteMistakes();
    GoTo(begin);
    if (room)
        room->BeginDialog(character);
}

Dialog::~Dialog() = default;

// ---- Nodes

N5cHandle Dialog::FindNode(const N5String& name) const { return FindMember(table, name.CharPtr()); }

void Dialog::GoTo(const N5String& name) {
    node = FindNode(name);
    state = Speaking;
    // IsOldNews counts the names in `passed`; the persona's node lets a later Dialog take up the
    // talk here.
    passed.push_back(name);
    if (character->GetDialog().Get() == table.Get()) // he may have been given another meanwhile
        character->persona.dialogNode = name;
}

// A player who picks a lost answer sees an empty line and hears no more.
void Dialog::NoteMistakes() const {
    const std::string whose =
        std::string(character->persona.name) + "'s dialog " +
        (character->GetDialogName().IsEmpty() ? "" : "'" + std::string(character->GetDialogName()) + "' ");
    if (!FindNode(FirstNode))
        LogOnce(whose + "has no '" + FirstNode + "' to begin with");
    for (std::uint32_t i = 0; i < table.Count(); ++i)
        if (table.ValueAt(i).Count() > 0)
            NoteMistakes(table.ValueAt(i), whose, "'" + std::string(table.KeyAt(i).GetString()) + "'");
}

void Dialog::NoteMistakes(const N5cHandle& line, const std::string& whose, const std::string& name) const {
    NoteUnread(line, NodeMembers, whose, name);
    const std::vector<Answer> answers = ListAnswers(line);
    // A single random answer is picked whatever its probability, so only two or more need one.
    const bool isChance = ReadText(FindMember(line, "answers"), "method") == "random" && answers.size() > 1;
    for (const Answer& answer : answers) {
        if (isChance && !FindMember(answer.entry, "probability"))
            LogOnce(whose + "has a random answer to " + name + " without a 'probability'");
        if (answer.node.IsEmpty())
            LogOnce(whose + "has an answer to " + name + " without a 'name'");
        else if (!FindNode(answer.node))
            LogOnce(whose + "has no '" + std::string(answer.node) + "', to which " + name + " leads");
        NoteUnread(answer.entry, AnswerMembers, whose, name);
    }
    const N5String speaker = ReadText(line, "character");
    const Character* const known = speaker.IsEmpty()     ? character.Get()
                                   : speaker == "Player" ? &people.GetPlayer()
                                                         : people.Find(speaker);
    if (!known)
        return LogOnce(whose + "has a line of '" + std::string(speaker) + "', whom nobody knows, in " + name);
    // Over the phone Speak doesn't use the poses, so they are checked in a room only.
    for (const char* const member : {"preState", "postState"})
        if (const N5String pose = ReadText(line, member);
            room && !pose.IsEmpty() && !known->animations.HasState(pose))
            LogOnce(whose + "has the " + member + " '" + std::string(pose) + "' in " + name +
                    ", which its speaker's animations lack");
    for (const char* const member : {"preStateSwitch", "postStateSwitch"})
        if (const N5String word = ReadText(line, member);
            !word.IsEmpty() && ReadSwitch(line, member) == StateSwitch::WhenReady)
            LogOnce(whose + "has the " + member + " '" + std::string(word) + "' in " + name +
                    ", which should be '" + SwitchAtOnce + "' or '" + SwitchLater + "'");
}

Character& Dialog::FindSpeaker() const {
    const N5String name = ReadText(node, "character");
    if (name == "Player")
        return people.GetPlayer();
    // An unknown name falls back to the dialog's own character, so the line is still said.
    Character* const speaker = name.IsEmpty() ? nullptr : people.Find(name);
    return speaker ? *speaker : *character;
}

N5String Dialog::GetText() const { return ReadFlag(node, "skipText") ? N5String() : ReadText(node, "text"); }

// Either named, or made of the dialog's and the node's numbers.
N5String Dialog::GetFile(const char* member, const char* folder, const char* ending) const {
    // With "Bar" as the table's '__id' and 7 as the node's 'id', the sound is
    // "sound\Bar\Dialog7.wav". A file named by the node wins; with neither file nor id the result
    // is empty.
    const N5String file = ReadText(node, member), id = ReadText(node, "id");
    return !file.IsEmpty() || id.IsEmpty()
               ? file
               : N5String(folder) + ReadText(table, "__id") + "\\Dialog" + id + ending;
}

// ---- Answers

std::vector<Dialog::Answer> Dialog::ListAnswers(const N5cHandle& node) {
    std::vector<Answer> found;
    const N5cHandle answers = FindMember(node, "answers");
    // 'method' and 'event' stand among the answers but aren't any.
    for (std::uint32_t i = 0; i < answers.Count(); ++i)
        if (const N5String key = answers.KeyAt(i).GetString(); key != "method" && key != "event")
            found.push_back({ReadText(answers.ValueAt(i), "name"), answers.ValueAt(i)});
    return found;
}

std::vector<Dialog::Answer> Dialog::FindVisibleAnswers() const {
    // SelectAnswer takes an index into this list, which is made anew on each call. It fits what
    // OfferAnswers showed only as long as `node` and `passed` don't change in between.
    std::vector<Answer> found = FindAnswers();
    std::erase_if(found, [&](const Answer& answer) {
        return ReadFlag(FindNode(answer.node), "hidden") || IsOldNews(answer.node) ||
               !LeadsToNews(answer.node);
    });
    return found;
}

bool Dialog::IsOldNews(const N5String& name) const {
    return ReadFlag(FindNode(name), "once") && std::ranges::count(passed, name) > 0;
}

// A question that was answered isn't offered again.
bool Dialog::LeadsToNews(const N5String& name) const {
    const std::vector<Answer> next = ListAnswers(FindNode(name));
    // A node without answers counts as news. A question drops out when all its answers are 'once'
    // nodes already passed; a single fresh one keeps it.
    return next.empty() ||
           !std::ranges::all_of(next, [&](const Answer& answer) { return IsOldNews(answer.node); });
}

N5String Dialog::GetMethod() const { return ReadText(FindMember(node, "answers"), "method"); }

bool Dialog::LetsChoose() const {
    const N5String method = GetMethod();
    const std::size_t count = FindAnswers().size();
    // One answer without a method simply follows. The count isn't that of the visible answers, so
    // OfferAnswers has to cope with none or one being left.
    return count > 0 && method != "random" && method != "hangup" && (count > 1 || !method.IsEmpty());
}

// ---- A frame

void Dialog::Update(float time) {
    if (isOver)
        return;
    if (!character || !character->IsTalking() || character->GetRoom() != room)
        return End();
    sinceAnswer += time;
    // A silence of 1 second at 0.25 a frame ends in the fourth frame. With a silence of 0 the line
    // waits for OnLineOver instead.
    if (state == Listening && silence > 0 && (silence -= time) <= 0)
        state = Deciding;
    if (state == Choosing) {
        skipping = false;
        waited += time;
        PickInTime();
    }
    constexpr int most = 100; // nodes without a sound may lead round in a circle
    // After 100 steps the talk goes on in the next frame, so a circle can't hold up this one.
    for (int steps = 0; steps < most && !isOver && (state == Speaking || state == Deciding); ++steps)
        state == Speaking ? Speak() : Decide();
}

void Dialog::Speak() {
    Character& speaker = FindSpeaker();
    const SpokenLine line{GetText(), GetFile("sound", "sound\\", ".wav"),
                          GetFile("video", "LipSync\\", ".tlm")};
    // `said` keeps the last line with words, which OfferAnswers may show again.
    if (!line.text.IsEmpty())
        said = line.text;
    const bool isPlayer = &speaker == &people.GetPlayer(); // who knows what he says
    // Such a line needs no reading time, as the player can read it while he chooses.
    const bool staysInSight =
        LetsChoose() && FindVisibleAnswers().size() > 1 && ReadText(node, "prompt").IsEmpty();
    // A line with a sound listens with silence 0, one to be read listens for its reading time, and
    // any other is decided at once.
    silence = line.sound.IsEmpty() && !isPlayer && !staysInSight ? line.GetReadingTime() : 0;
    state = line.sound.IsEmpty() && silence <= 0 ? Deciding : Listening;
    if (room)
        room->Speak(speaker, {line, ReadText(node, "preState"), ReadText(node, "postState"),
                              ReadSwitch(node, "preStateSwitch"), ReadSwitch(node, "postStateSwitch")});
    else
        SpeakOnPhone(speaker, line);
}

void Dialog::SpeakOnPhone(Character& speaker, const SpokenLine& line) {
    if (&speaker == &people.GetPlayer())
        return people.game.phone->SayInDialog(line);
    // Others stand beside the one who calls.
    SpokenLine heard = line;
    // The call is with `character`, so he passes on what others say with their name in front:
    // "Anna: Hello".
    if (&speaker != character.Get() && !line.text.IsEmpty())
        heard.text = speaker.persona.firstName + ": " + line.text;
    character->Speak(heard);
}

void Dialog::OnLineOver(float readingTime) {
    // A line without sound is already timed by Speak, so a report during its silence changes
    // nothing. After a sound, the reading time given here is counted down by Update.
    if (state != Listening || silence > 0)
        return;
    silence = readingTime;
    if (silence <= 0)
        state = Deciding;
}

void Dialog::PassLine() {
    if (state == Listening)
        state = Deciding;
}

void Dialog::Skip() {
    if (state == Choosing)
        return;
    // Holds until answers are offered: as long as it is set, Decide passes over each node that it
    // reaches.
    skipping = true;
    if (state == Speaking) // nobody has heard any of it
        Pass();
    state = Deciding;
}

// A line that is left out still changes how its speaker stands.
void Dialog::Pass() {
    if (const N5String text = GetText(); !text.IsEmpty())
        said = text;
    // The pose after the line wins, as he would end up in it; the one before counts only without
    // it.
    const bool hasAfter = !ReadText(node, "postState").IsEmpty();
    const N5String pose = ReadText(node, hasAfter ? "postState" : "preState");
    const StateSwitch change = ReadSwitch(node, hasAfter ? "postStateSwitch" : "preStateSwitch");
    ComplexAnimation& animations = FindSpeaker().animations;
    if (!pose.IsEmpty())
        change == StateSwitch::Later ? animations.SetStateLater(pose)
                                     : animations.SetState(pose, change == StateSwitch::AtOnce);
    state = Deciding;
}

// ---- What follows

void Dialog::Decide() {
    // A line has been gone through, so End may send the next talk to "__again".
    isFirstHeard = true;
    const std::vector<Answer> answers = FindAnswers();
    if (answers.empty() || GetMethod() == "hangup") {
        PostEvent();
        // The event is out, and without this KeepWord would post it a second time from End.
        hasAnswered = false;
        return End();
    }
    if (LetsChoose())
        return OfferAnswers();
    // Before GoTo, since PostEvent reads the node that is being left.
    PostEvent();
    GoTo(PickByChance(answers).node);
    if (skipping)
        Pass();
}

Dialog::Answer Dialog::PickByChance(const std::vector<Answer>& answers) const {
    // Needs at least one answer. With probabilities 0.3 and 0.7, a draw of 0.5 leaves 0.2 after
    // the first and picks the second. Old news is skipped and its share isn't spread, so the last
    // fresh answer takes what remains; if all are old, the last in the list is picked.
    Answer picked = answers.back();
    float chance = RandomFraction();
    for (const Answer& answer : answers) {
        if (IsOldNews(answer.node))
            continue;
        picked = answer;
        if ((chance -= static_cast<float>(FindMember(answer.entry, "probability").GetNumber())) <= 0)
            break;
    }
    return picked;
}

void Dialog::OfferAnswers() {
    const std::vector<Answer> answers = FindVisibleAnswers();
    if (answers.empty())
        return End();
    const N5String prompt = ReadText(node, "prompt");
    // In a room the last line is shown again if there is no prompt. On the phone it has been said
    // already, unless it was skipped.
    if (room)
        room->ShowText(prompt.IsEmpty() ? said : prompt);
    else if (!prompt.IsEmpty() || skipping)
        character->Say(prompt.IsEmpty() ? said : prompt);
    // Set before SelectAnswer, which does nothing in another state. A single visible answer is
    // taken without asking.
    state = Choosing;
    hasAnswered = false;
    waited = 0;
    if (answers.size() == 1)
        return SelectAnswer(0);
    std::vector<N5String> texts;
    for (const Answer& answer : answers)
        texts.push_back(ReadText(FindNode(answer.node), "text"));
    if (!room)
        return people.game.phone->OfferAnswers(texts);
    room->ClearAnswers();
    for (const N5String& text : texts)
        room->AddAnswer(text);
}

void Dialog::PickInTime() {
    const std::vector<Answer> answers = FindVisibleAnswers();
    // Timeouts count in rooms only. With 5 and 3 seconds the second answer is picked once `waited`
    // reaches 3; of several that are due, the first in the list wins.
    for (std::size_t i = 0; room && i < answers.size(); ++i) {
        const N5cHandle timeout = FindMember(answers[i].entry, "timeout");
        if (timeout && timeout.GetNumber() <= static_cast<double>(waited))
            return SelectAnswer(static_cast<int>(i));
    }
}

void Dialog::SelectAnswer(int index) {
    const std::vector<Answer> answers = FindVisibleAnswers();
    // A pick that comes after the choice is over, or an index outside the visible answers, changes
    // nothing.
    if (state != Choosing || !character || index < 0 || static_cast<std::size_t>(index) >= answers.size())
        return;
    room ? room->ClearAnswers() : people.game.phone->OfferAnswers({});
    skipping = false;
    hasAnswered = true;
    sinceAnswer = 0;
    GoTo(answers[static_cast<std::size_t>(index)].node);
}

// What the player has agreed to holds, too, when he hangs up before the other one's last words.
void Dialog::KeepWord() {
    const DynamicShip* const ship = people.game.GetPlayer();
    if (!hasAnswered || (ship && ship->IsLost()))
        return;
    std::vector<N5String> seen; // a talk may lead round in a circle
    // Follows the way the talk would have gone and posts its events until a new choice, an end or
    // a node picked twice. The current node's event is still owed, as Decide posts it only on
    // leaving.
    while (!LetsChoose()) {
        PostEvent();
        const std::vector<Answer> answers = FindAnswers();
        if (answers.empty() || GetMethod() == "hangup")
            return;
        seen.push_back(PickByChance(answers).node);
        if (std::ranges::count(seen, seen.back()) > 1)
            return;
        // Not by GoTo, so nodes that nobody heard don't count as passed.
        node = FindNode(seen.back());
    }
}

void Dialog::End() {
    // Set before the rest, so a call that comes back here while the talk is ending does nothing.
    if (std::exchange(isOver, true))
        return;
    if (character) {
        KeepWord();
        const bool isStillHis = character->GetDialog().Get() == table.Get();
        // "__again" needs a line gone through, a table that is still his and a node of that name;
        // otherwise no node is remembered.
        character->persona.dialogNode = isFirstHeard && isStillHis && FindNode(NextNode) ? NextNode : "";
        character->EndTalk();
    }
    if (room && people.GetRoom() == room)
        room->EndDialog();
}

void Dialog::PostEvent() const {
    // The event lies inside 'answers', so a last node may have that table just to hold its event.
    const N5cHandle name = FindMember(FindMember(node, "answers"), "event");
    if (!name)
        return;
    const N5cHandle event = MakeEvent("Dialog");
    event.Member("name").Set(name);
    N5cVM::Instance()->PostEvent(event);
}
