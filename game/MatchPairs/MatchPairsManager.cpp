/*
 * Runs a round of finding pairs, from dealing to win or loss. Load deals pooled cards into
 * activeCards, whose order is the order of places on the board, and Intro fades them in. Taps
 * arrive in OnSelectObject, which gathers two cards and hands them to Check; cards that are
 * revealed, items and the clock work beside it. Animations run as tasks that can be cut off at any
 * wait, so counts and places are changed before the wait, StopPlay clears what a broken task
 * leaves, and GoOn realigns the cards after a revival.
 */
#include "MatchPairs/MatchPairsManager.h"

#include "MiniGames/Items/UseItemPanel.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Application.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/maths/Maths.h"
#include "motion/NodeTweens.h"

namespace MatchPairs {

void MatchPairsManager::OnFirstFrame() {
    using Self = MatchPairsManager;
    if (!boardFrame->HasTray()) Log::Error("未配置棋盘背板（GamePlace/bg），背板尺寸不会随棋盘变化。");
    cardPool.emplace([this]() -> MatchCard& { return *cardPrefab->Instantiate(*cardParent).Get<MatchCard>(); });
    clock.onTimeUp = {this, &Self::OnTimeUp};
    clock.onTick = {this, [this](float left) { OnTimeChanged(left); }};
    Changed.Add({this, &Self::UpdateTaps});
    lastMove = [this] { return ShowLastPair(); };
    EventCenter::Add<Card>(MyEventType::SelectObject, {this, &Self::OnSelectObject});
    EventCenter::Add<Card>(MatchCard::EventCardRevealed, {this, &Self::OnCardRevealed});
    SignalBus::Subscribe<MiniGameItemUsedSignal>({this, [this](const auto& used) { OnItemUsedByKey(used.ItemKey); }});
    // Comes last, so that whatever the base sets going finds the pool, the clock and the handlers
    // ready.
    Round::OnFirstFrame();
}

// `index` means the place on the board. Swap exchanges entries of activeCards but leaves
// card->index alone, so after a swap the card found here may carry another index.
MatchCard* MatchPairsManager::GetCardByIndex(int32_t index) const {
    if (index >= 0 && index < std::ssize(activeCards)) return activeCards[static_cast<size_t>(index)].Get();
    Log::Warning("无效的卡片索引：{0}", index);
    return nullptr;
}

std::vector<MatchCard*> MatchPairsManager::GetSelectableCards() const {
    std::vector<MatchCard*> cards;
    for (const Card& card : activeCards)
        if (card->Selectable()) cards.push_back(card.Get());
    return cards;
}

// ---- A round's start

Task MatchPairsManager::Load() {
    // Throws on missing settings before any card is taken from the pool.
    TakeLevel();
    // A seed of 0 or more fixes the round; a negative one asks for a new seed. Swap draws from the
    // same generator, so the seed also governs which cards change places.
    const int32_t usedSeed = seed >= 0 ? seed : std::abs(MiniGameSeed::Next());
    rand = Random(static_cast<uint64_t>(usedSeed));
    if (const CardBackInfo* back =
            cardBackInfo.id.empty() ? nullptr : cardBackPackage.Get()->GetCardBackInfo(cardBackInfo.id))
        cardBackInfo = *back;
    Log::Info("对对碰开始，关卡：{0}（段 {1}-{2}），配置：{3}，随机种子：{4}", level,
              entry ? std::to_string(entry->levelStart) : "", entry ? std::to_string(entry->levelEnd) : "",
              ActiveBoard()->ToString(), usedSeed);

    for (const CardSkinInfo* face : cardPackage.Get()->Deal(ActiveBoard()->CardCount(), rand)) {
        MatchCard& card = cardPool->Get();
        // Until the emplace_back below, the size of activeCards is the place of the card being
        // dealt: 0 for the first.
        card.Set(*face, static_cast<int32_t>(activeCards.size()), cardBackInfo);
        card.aniTime = cardFlipDuration;
        card.node.SetSize(ActiveBoard()->cellSize);
        card.node.SetAnchoredPosition(ActiveBoard()->PlaceOf(activeCards.size()));
        activeCards.emplace_back(&card);
    }
    if (activeCards.empty()) throw std::runtime_error("卡面皮肤没有卡面，无法开始游戏！");
    unmatchedCardCount = static_cast<int32_t>(activeCards.size());
    boardFrame->SetBoardSize(ActiveBoard()->Size());
    clock.Start(timeLimit);
    OnTimeChanged(timeLimit);
    OnGameStart();
    return {};
}

void MatchPairsManager::TakeLevel() {
    const auto table = levelConfig.Get();
    entry = table ? table->GetLevelConfigByLevel(level) : nullptr;
    if (entry)
        timeLimit = entry->timeLimit;
    else if (table)
        Log::Error("关卡配置表（LibraryLevelConfigSO）未覆盖 level={0}，本局棋盘/时长/复活加时回退 编辑器 默认值。",
                   level);
    else
        Log::Error("未配置关卡配置表（LibraryLevelConfigSO），本局棋盘/时长/复活加时回退 编辑器 默认值。");

    if (!ActiveBoard()) throw std::runtime_error("未配置棋盘数据（BoardConfigSO），无法开始游戏！");
    if (!cardPackage.Get()) throw std::runtime_error("未配置卡面皮肤（CardSkinPackageSO），无法开始游戏！");
    if (!cardBackPackage.Get()) throw std::runtime_error("未配置卡背信息（CardBackInfoSO），无法开始游戏！");
}

Tween MatchPairsManager::InitBoardAnimation() {
    Sequence all;
    const int32_t columns = ActiveBoard()->boardWidth;
    for (const Card& card : activeCards) {
        // Noise gives neighbours similar delays, so the cards appear in patches. With 4 columns,
        // card 7 lies in column 3 and row 1 and samples (0.9, 0.3). The clamp keeps each start
        // between 0 and one fade-in duration.
        const float lateness =
            std::clamp(Maths::Noise(card->index % columns * 0.3, card->index / columns * 0.3), 0.0f, 1.0f);
        all.Insert(lateness * cardFadeInDuration, card->FadeInWithScale(cardFadeInDuration));
    }
    return all;
}

Task MatchPairsManager::Intro() {
    PlayUISound("pageTurn");
    // Kept in a member so that StopPlay can kill it halfway.
    intro = InitBoardAnimation();
    co_await intro;
}

// ---- While it runs

void MatchPairsManager::AddScore(float points) {
    // The sum stays unrounded and only the shown value is rounded: three pairs show 33, 67 and
    // 100, with no error piling up.
    currentScore += points;
    OnScoreChanged(CurrentRoundedScore());
}

// A first card is turned up and remembered, the same card again is turned back down, and a
// different one goes to Check with the first.
void MatchPairsManager::OnSelectObject(const Card& card) {
    if (!IsPlaying()) return;
    PlaySound("flipCard");
    // The choice is emptied before the cases are told apart, so once a pair is complete the next
    // tap begins a new one.
    const Card first = std::exchange(firstSelectedCard, nullptr);
    card->SetSelectable(first == card);
    if (!first || first == card) {
        card->FlipCard(!first);
        if (!first) firstSelectedCard = card;
        return;
    }
    // The test below relies on Check having counted the pair before its first wait. The last pair
    // therefore wins at the tap, even if time would run out during its animation.
    checking = Start(Check(first, card));
    if (unmatchedCardCount > 0) return;
    Log::Info("对对碰：游戏胜利！");
    Win();
}

Task MatchPairsManager::Check(Card first, Card second) {
    const bool isPair = first->cardID == second->cardID;
    // If continuous flipping is allowed, taps stay open during the check, and a third card can be
    // turned at the risk of a fine.
    isChecking = !allowContinuousFlip;
    UpdateTaps();
    if (isPair) {
        unmatchedCardCount -= 2;
        first->MarkEliminated(), second->MarkEliminated();
        AddScore(100.0f / static_cast<float>(TotalPairCount()));
    }
    isPair ? OnMatchSuccess(*first, *second) : OnMatchFail(*first, *second);

    co_await second->FlipCard(true);
    if (isPair) {
        PlaySound("match");
        first->Vanish();
        co_await second->Vanish();
    } else {
        first->Tremble(csStrength, csDuration, csVibrato, csRandomness);
        // Both cards get the same duration, so waiting for the second covers the first.
        co_await second->Tremble(csStrength, csDuration, csVibrato, csRandomness);
        first->FlipCard(false);
        co_await second->FlipCard(false);
        // Only now, face down again, may the two be chosen; until here the tap had locked them.
        first->SetSelectable(true), second->SetSelectable(true);
    }
    isChecking = false;
    UpdateTaps();
}

Task MatchPairsManager::ShowLastPair() {
    // Win is called while the last pair is still turning, so the win event waits for that check
    // and a short pause.
    co_await checking;
    co_await Seconds(0.8);
    EventCenter::Trigger(MyEventType::GameWin);
}

void MatchPairsManager::OnCardRevealed(const Card& card) {
    // The card itself is not counted. With a limit of 2, the second card finds one other open and
    // goes free, while the third finds two and is fined.
    const auto others =
        std::ranges::count_if(activeCards, [&](const Card& it) { return it != card && it->IsFrontVisible(); });
    if (IsGameOver() || others < visibleCardLimit || extraCardPenaltySeconds <= 0) return;
    clock.Add(-extraCardPenaltySeconds);
    OnTimeChanged(TimeLeft());
    OnExtraCardPenalty(extraCardPenaltySeconds);
    Log::Info(Format("对对碰：同屏可见超过 {0} 张，倒计时额外 -{1}s（剩余 {2:0.#}s）", visibleCardLimit,
                     extraCardPenaltySeconds, TimeLeft()));
}

void MatchPairsManager::OnUpdate() {
    // An interval of 1 or less switches swapping off, and a last pair is left in peace. While the
    // round is held the timer keeps its value.
    if (!IsPlaying() || IsHeld() || unmatchedCardCount <= 2 || switchInterval <= 1) return;
    switchTimer += FrameSeconds(Clock::Scaled);
    if (switchTimer < switchInterval) return;
    switchTimer = 0;
    Start(Swap());
}

Task MatchPairsManager::Swap() {
    std::vector<size_t> places;
    for (size_t place = 0; place < activeCards.size(); ++place)
        if (activeCards[place]->Selectable()) places.push_back(place);
    const int count = static_cast<int>(places.size());
    if (count <= 2) co_return;
    // Two draws give two different cards without a retry. Of 5 cards, let `one` be 2; `other`
    // comes from 0 to 3, and if it is also 2 it becomes 4, the number its range left out.
    const int one = rand.Range(count), other = rand.Range(count - 1);
    const size_t a = places[static_cast<size_t>(one)],
                 b = places[static_cast<size_t>(other == one ? count - 1 : other)];

    // The new order holds before the cards move, so if the slide is cut off, GoOn can still place
    // each card by its entry.
    std::swap(activeCards[a], activeCards[b]);
    PlaySound("cardSwap");
    Tween move;
    for (const size_t place : {a, b}) {
        MatchCard& card = *activeCards[place];
        card.SetSelectable(false);
        card.node.SetPlace(-1);
        move = SlideTo(card.node, ActiveBoard()->PlaceOf(place), cardMoveDuration);
    }
    co_await move;
    for (const size_t place : {a, b}) activeCards[place]->SetSelectable(true);
}

// ---- Items

void MatchPairsManager::OnItemUsedByKey(const std::string& key) {
    if (key != ItemKeyAlarm && key != ItemKeyMagnifier)
        return Log::Warning("[MatchPairsManager] 未知道具 key='{}'", key);
    // The alarm clock adds 30 seconds; the magnifier shows the cards and stops the time for 15.
    const bool hasActed = key == ItemKeyAlarm ? AddCountdownTime(30) : SeeEveryCardItem(15);
    if (!hasActed) return UseItemPanel::Refuse(key);
    PlaySound("shimmer");
}

bool MatchPairsManager::AddCountdownTime(float addTime) {
    if (IsGameOver()) return false;
    clock.Release(RoundClock::Freeze);
    clock.Add(addTime);
    OnTimeChanged(TimeLeft());
    return true;
}

bool MatchPairsManager::FreezeCountdown(float seconds) {
    if (IsGameOver()) return false;
    // An earlier Thaw would end the new freeze too soon: with magnifiers used at 0 and 10 seconds,
    // time would run again at 15 instead of 25.
    freeze.Stop();
    clock.Hold(RoundClock::Freeze);
    freeze = Start(Thaw(seconds));
    return true;
}

Task MatchPairsManager::Thaw(float seconds) {
    co_await Seconds(seconds);
    clock.Release(RoundClock::Freeze);
}

bool MatchPairsManager::SeeEveryCardItem(float duration) {
    if (!FreezeCountdown(duration)) return false;
    // Matched cards stay in activeCards until the round is cleared, so they are left out here.
    for (const Card& card : activeCards)
        if (!card->IsEliminated()) card->ShineSequence(duration);
    return true;
}

// ---- Its end

void MatchPairsManager::StopPlay() {
    // The stopped tasks never reach their last lines, where Thaw releases the clock and Check
    // resets isChecking, so both are done here.
    StopTasks();
    intro.Kill();
    clock.Release(RoundClock::Freeze);
    firstSelectedCard = nullptr;
    isChecking = false;
}

void MatchPairsManager::Clear() {
    StopPlay();
    for (const Card& card : std::exchange(activeCards, {})) card->Reset(), cardPool->Release(*card);
    switchTimer = 0;
    // Taking the score from itself gives 0 and also tells the listeners.
    AddScore(-currentScore);
    OnTimeChanged(0);
}

void MatchPairsManager::OnTimeUp() {
    StopPlay();
    // The loss may push the score below zero, and a revival does not give the points back.
    AddScore(-40);
    Log::Info("对对碰：时间到，游戏结束（待玩家决定复活/重开）！");
    Lose(Loss::Time);
}

void MatchPairsManager::ForceWin() {
    if (!IsPlaying()) return;
    Log::Info("对对碰：强制胜利！");
    Win();
}

// The time may have run out in the middle of any check or swap, so every card is put right.
void MatchPairsManager::GoOn() {
    // activeCards already holds the order after the last swap, so counting through it gives each
    // card its place.
    for (size_t place = 0; const Card& card : activeCards) {
        card->Settle();
        card->node.SetAnchoredPosition(ActiveBoard()->PlaceOf(place++));
    }
    const float bonus = entry ? entry->reviveAddTime : fallbackReviveAddTime;
    clock.Add(bonus);
    Log::Info("对对碰：复活 +{0}s 续玩", bonus);
}

REGISTER(MatchPairsManager)

}  // namespace MatchPairs
