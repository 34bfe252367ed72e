/*
 * Plays whole stories of the guide on faked time: AIs show notes, ask, act and offer undo, the
 * user answers, stops or stays away, and the state from `guideNow()` tells what came of it. That
 * state, the open question, the refusals and the stops are held by the modules, so they outlast a
 * test. The teardown therefore ends the guide and its offers, and the clock goes on from test to
 * test. A question is sent without waiting for it, answered by a later line, and awaited last;
 * waiting for it first would hang, as time moves by hand.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userWords } from "../../../shared/refusals/refusals.ts";
import { emit, listen } from "../../base/state/events.ts";
import { requireControl } from "../../market/handles/reach.ts";
import { giveUp, inTurn } from "../act/turns.ts";
import { noteActiveAccount } from "../map/refs.ts";
import { answerConsent } from "./consent.ts";
import {
  endUndoOffer,
  holdUndoOffers,
  noteRead,
  resumeGuide,
  showCutShort,
  showGuide,
  showStoppedResult,
  showUndoResult,
  stopAsSeen,
  stopGuide,
} from "./guide.ts";
import { noteUserIsHere } from "./offer-time.ts";
import { GUIDE_OPS } from "./ops.ts";
import { clearHighlight } from "./pointer.ts";
import { guideNow, isBarShown, isNotice, setGuide, subscribeGuide } from "./state.ts";
import { watchUser } from "./user-idle.ts";

/**
 * Throws at once when the guide is refused, so it can be handed to `expect` as a function. Its
 * empty request carries no name or session, and so counts as the same AI as a bare `ask`.
 */
const show = () => showGuide({}, "Here");
/**
 * Turns a refusal into its text, so that tests can compare both outcomes as strings. The handler
 * is attached at once: a question refused before its test awaits it is no unhandled rejection.
 */
const ask = (what: string, kind = "alert", ai = {}) =>
  Promise.resolve(GUIDE_OPS.ui_ask({ kind, what, ...ai })).then(() => "allowed", String);
/**
 * Both come by `mcp`, so what tells them apart is `who`, by which stops and refusals are kept, and
 * `session`, by which undo offers are matched.
 */
const outside = (label: string) => ({ by: "mcp", who: `mcp:${label}`, session: label, label });
const [careful, sloppy] = [outside("careful"), outside("sloppy")];

/**
 * Where the next test's clock starts. It is carried over because the times of stops are compared
 * with it.
 */
let now = Date.now();
let isAtWork = true;
// An undo offer runs out only after the user has been there, so here each change of the guide
// counts as their presence. A test about an absent user sets `isAtWork` to false first.
subscribeGuide(() => isAtWork && noteUserIsHere());
beforeEach(() => {
  isAtWork = true;
  vi.useFakeTimers({ now });
});
// Runs while time is still faked, since the countdowns to cancel were started on that clock.
// Ending the guide also answers a question left open and clears the refusals.
afterEach(() => {
  stopGuide(false);
  // Without an argument this keeps offers that are unfinished, so a test that makes one has to
  // finish it itself.
  endUndoOffer();
  // The next test begins after any stop of this one.
  now = Date.now() + 60_000;
  vi.useRealTimers();
});

test.each([
  ["declined", () => answerConsent(false), "the user declined: Delete", "the user declined this 0 s ago"],
  ["left unanswered", () => vi.advanceTimersByTime(45_000), "did not answer within 45 s", "was not asked now"],
])("a question that was %s isn't put again at once", async (_, refuse, refusal, again) => {
  // The question has to be open as soon as this returns: an answer goes to the question pending at
  // that moment, and without one it is dropped.
  const first = ask("Delete");
  refuse();
  expect(await first).toContain(refusal);
  // No time has passed since the refusal, so 0 s is below the 30 s for which it holds.
  expect(await ask("Delete")).toContain(again);
  // The bar doesn't go on telling of it as if it were being done.
  expect(guideNow()).toMatchObject({ ask: undefined, line: "Tidak dilakukan: Delete", undone: true });

  // The kind is part of the key under which a refusal is kept, so the same words for another kind
  // are a new question.
  const other = ask("Delete", "journal");
  answerConsent(true);
  expect(await other).toBe("allowed");

  // The refusal is now exactly 30 000 ms old, which is no longer below its limit. The guide's idle
  // time, counted from the yes, is over as well, and a guide that ends clears the refusals.
  vi.advanceTimersByTime(30_000);
  const anew = ask("Delete");
  answerConsent(true);
  expect(await anew).toBe("allowed");
});

test.each([
  ["declined", () => answerConsent(false), ["14 s ago", "28 s ago, and was not asked again now: Buy. Only"]],
  [
    "left unanswered",
    () => vi.advanceTimersByTime(45_000),
    ["unanswered 14 s ago", "unanswered 28 s ago: Buy. That is no refusal"],
  ],
])(
  "what was %s is asked again after half a minute though its AI keeps trying, and at once after a message",
  async (_, refuse, told) => {
    // The tries come 14 s apart, less than the guide's idle time. The guide stays up, so it is the
    // refusal's age that lets the question through, and not the clearing at the guide's end.
    const first = ask("Buy");
    refuse();
    await first;
    // A refused try doesn't renew the refusal: its age is counted from the first answer, so it
    // reads 14 and then 28 s.
    for (const words of told) {
      vi.advanceTimersByTime(14_000);
      expect(await ask("Buy")).toContain(words);
    }
    // 14 + 14 + 2 s make the 30 s after which the question may be put again.
    vi.advanceTimersByTime(2000);
    const again = ask("Buy");
    answerConsent(false);
    expect(await again).toContain("declined");

    // The second refusal is 0 s old here. What lets the next question through is that a message to
    // the chat clears the refusals.
    emit("zuv:chat-asked");
    const wanted = ask("Buy");
    answerConsent(true);
    expect(await wanted).toBe("allowed");
  },
);

test("whoever touches the window after a question that they left unanswered is asked it at once, and none that they declined", async () => {
  // Takes the place of the window's own event source, so that `watchUser` listens where this test
  // can dispatch.
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("Element", class {});
  const stopWatching = watchUser();
  onTestFinished(() => {
    stopWatching();
    vi.unstubAllGlobals();
  });
  // The second before the event sets the touch apart in time from what went before it. An event
  // made by a script has `isTrusted` false, so the property is overridden for this to pass as the
  // user's own.
  const touch = () => {
    vi.advanceTimersByTime(1000);
    page.dispatchEvent(Object.defineProperty(new Event("wheel"), "isTrusted", { value: true }));
  };
  // Asked at 0 s, touched at 1 s, lapsed at 45 s. By 46 s the refusal is 1 s old and the last
  // touch 45 s, so the user has been idle since and isn't asked again.
  const first = ask("Buy");
  touch();
  vi.advanceTimersByTime(45_000);
  await first;
  expect(await ask("Buy")).toContain("was not asked now");
  // Now the refusal is 2 s old and the touch 0 s: the user has been back since the question
  // lapsed.
  touch();
  const again = ask("Buy");
  answerConsent(false);
  expect(await again).toContain("the user declined");
  // A touch makes no difference after a no; that one holds for its full 30 s.
  touch();
  expect(await ask("Buy")).toContain("was not asked again now");
});

test.each([
  ["a yes", () => answerConsent(true)],
  ["the next look", () => vi.advanceTimersByTime(1000)],
])("a question that the computer slept over is ended by %s, and allows nothing", async (_, after) => {
  const asked = ask("Delete");
  // Moves the clock by a day without firing any timer, as a sleeping computer does. The 45 s timer
  // still has its whole time to go, so the end must come from comparing the clock with the
  // question's `until`.
  vi.setSystemTime(Date.now() + 86_400_000);
  after();
  expect(await asked).toContain("did not answer within 45 s");
});

test("an order that was declined isn't asked for again at each new price", async () => {
  // `same` is what the question is recognised by, in place of the sentence with its changing
  // price.
  const order = (price: number) => ask(`Buy at ${price}`, "declined", { same: "Buy" });
  const first = order(4800);
  answerConsent(false);
  // The second refusal names 4800 and not 4801: it repeats the sentence that the user really
  // declined.
  expect([await first, await order(4801)]).toEqual([
    expect.stringContaining("the user declined: Buy at 4800"),
    expect.stringContaining("not asked again now: Buy at 4800"),
  ]);
});

test("its user reads in their own words what became of a question", async () => {
  // Goes without `ask`, which would turn the refusal into a string: `userWords` needs the refusal
  // itself.
  const asked = Promise.resolve(GUIDE_OPS.ui_ask({ kind: "alert", what: "Hapus alert" }));
  answerConsent(false);
  expect(await asked.catch(userWords)).toBe("Anda menolaknya: Hapus alert.");
});

test("an open question outlasts the guide's idle time, and no second one takes its place or its yes", async () => {
  const first = ask("Delete");
  // Same AI, so the guide lets it come; it is refused because an answer is still pending. Were it
  // let through, the yes below would go to the wrong question.
  expect(await ask("Buy")).toContain("still being asked");
  // Past the guide's 30 s of idle time, yet within the question's 45 s. The idle countdown does
  // nothing while a question is open, and the answer starts it afresh.
  vi.advanceTimersByTime(44_000);
  expect(guideNow()).toMatchObject({ on: true, ask: { text: "Delete" } });
  answerConsent(true);
  expect(await first).toBe("allowed");
});

test("while an AI asks, the bar is its own: what another one changes meanwhile is offered beside it", async () => {
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  const asked = ask("Buy", "order", careful);
  const bar = guideNow();
  expect(bar).toMatchObject({ label: "careful", ask: { text: "Buy" }, undo: true });
  // The note isn't shown, but its undo isn't lost either: it goes to the list beside the bar,
  // marked as work that goes on.
  expect(GUIDE_OPS.ui_note({ ...sloppy, line: "Drawing", undo: true })).toEqual({ shown: false });
  expect(await ask("Delete", "alert", sloppy)).toContain("still being asked");
  for (const come of [() => showGuide(sloppy, "Here"), () => requireControl({ op: "layout_set", ...sloppy })]) {
    expect(come).toThrow("still being asked");
  }
  // Compares the whole state with the one before, so nothing but the list may have changed: not
  // the line, the name or the question.
  expect(guideNow()).toEqual({ ...bar, stopped: [{ ai: "sloppy", by: "mcp", session: "sloppy", goesOn: true }] });
  answerConsent(false);
  expect(await asked).toContain("declined");

  // Nobody has declined it to the other one.
  const other = ask("Buy", "order", sloppy);
  // As this AI takes the bar, its offer moves from the list into the bar, hence `undo` is true
  // without a new change.
  expect(guideNow()).toMatchObject({ label: "sloppy", ask: { text: "Buy" }, undo: true });
  answerConsent(true);
  expect(await other).toBe("allowed");
});

test("another AI's question waits until an action is done, and its notes don't rename it", async () => {
  // Set once the turn runs. Until it is called the action's promise stays open, and with it the
  // turn.
  let done = () => {};
  const acting = inTurn(careful, () => {
    showGuide(careful, "Clicking", "act");
    return new Promise<void>((resolve) => {
      done = resolve;
    });
  });
  const asked = ask("Delete", "alert", sloppy);
  GUIDE_OPS.ui_note({ ...sloppy, line: "Drawing" });
  // The async form also lets promises settle between the timers, which the waiting question needs
  // to get on.
  await vi.advanceTimersByTimeAsync(1000);
  expect(guideNow()).toMatchObject({ label: "careful", line: "Clicking", ask: undefined });
  done();
  await acting;
  await vi.advanceTimersByTimeAsync(100);
  expect(guideNow()).toMatchObject({ label: "sloppy", ask: { text: "Delete" } });
  answerConsent(true);
  expect(await asked).toBe("allowed");
});

test("whoever goes to another account while they are asked has declined nothing, and stopped nobody", async () => {
  noteActiveAccount("a");
  // The accounts are kept with the offer, as the guide is gone by the time it is taken up.
  GUIDE_OPS.ui_note({ ...careful, undo: true, accounts: ["a"] });
  const asked = ask("Delete", "alert", careful);
  // Ends the guide with no stop noted, so the open question is answered as "ended". That is
  // recorded as a refusal first and cleared right after, which is why the same question is put
  // again below.
  noteActiveAccount("b");
  expect(await asked).toContain("They have not declined it");
  expect(guideNow()).toMatchObject({ on: false, stopped: [{ ai: "careful", accounts: ["a"], goesOn: true }] });
  const again = ask("Delete", "alert", careful);
  answerConsent(true);
  expect(await again).toBe("allowed");
});

test("the user's stop ends what is asked, which they haven't declined, and keeps that AI out for 20 seconds, and no other one", async () => {
  const asked = ask("Delete");
  // The stop is noted before the guide's state changes. Whoever watches that state can thus tell
  // the user's stop from an end of another kind when answering the open question.
  stopGuide(true);
  expect(await asked).toContain("the user stopped you while they were being asked");
  // One millisecond short of the 20 s. The single one further down makes it 20 000, which is no
  // longer below the limit.
  vi.advanceTimersByTime(19_999);
  expect(show).toThrow("the user stopped the guide");
  expect(() => requireControl({ op: "layout_set" })).toThrow("the user stopped the guide");
  // What the user does with their own hand passes, even while the AI is kept out.
  requireControl({ op: "layout_set", by_user: true });
  expect(await ask("Buy")).toContain("the user stopped the guide");
  expect(GUIDE_OPS.ui_note({ line: "Drawing" })).toEqual({ shown: false });
  expect(guideNow().on).toBe(false);
  showGuide(careful, "There");
  expect(guideNow()).toMatchObject({ on: true, label: "careful" });
  // Frees the bar without a stop by the user, so `careful` isn't kept out and leaves no offer.
  stopGuide(false);
  vi.advanceTimersByTime(1);
  show();
  expect(guideNow()).toMatchObject({ on: true, mode: "guide" });
});

test("whoever writes to the chat after a stop sees it work again, not as stopped", () => {
  const note = { by: "chat", who: "chat", label: "Chat", undo: true };
  GUIDE_OPS.ui_note(note);
  stopGuide(true);
  expect(guideNow().stopped).toMatchObject([{ by: "chat" }]);
  // Sets the chat's stop back to 0, long past, and drops its offer, so that the next note is let
  // in with no time gone by.
  emit("zuv:chat-asked");
  expect(guideNow().stopped).toEqual([]);
  expect(GUIDE_OPS.ui_note(note)).toEqual({ shown: true });
});

test("a guide that ended by itself keeps nobody out, nor does a stop when there is none", () => {
  show();
  vi.advanceTimersByTime(30_000);
  expect(guideNow().on).toBe(false);
  // Returns before noting a stop, since no guide is on.
  stopGuide(true);
  expect(show).not.toThrow();
});

test("whoever stops an AI can still put back what it did, until it begins again or half a minute is over", () => {
  const stop = () => {
    GUIDE_OPS.ui_note({ label: "Chat", undo: true });
    stopGuide(true);
    expect(guideNow()).toMatchObject({ on: false, stopped: [{ ai: "Chat" }] });
    // Lets the 20 s pass in which the AI is kept out, so that each story can begin again. The
    // offer has 10 s left by then.
    vi.advanceTimersByTime(20_000);
  };
  stop();
  // No name or session is given in either request, so this counts as the stopped AI coming back,
  // and its offer goes.
  show();
  expect(guideNow()).toMatchObject({ on: true, stopped: [] });
  stop();
  vi.advanceTimersByTime(10_000);
  expect(guideNow().stopped).toEqual([]);

  // What it changes once its work was put back is offered anew.
  stop();
  showStoppedResult(guideNow().stopped[0], "Put back");
  expect(guideNow().stopped).toEqual([{ ai: "Chat", result: "Put back" }]);
  // The offer beside it already has a result, so coming back alone would offer nothing. It is the
  // new change that makes `undo` true.
  GUIDE_OPS.ui_note({ label: "Chat", undo: true });
  expect(guideNow()).toMatchObject({ on: true, undo: true });
  stopGuide(true);
  const [stopped] = guideNow().stopped;
  // Puts a new object in the list in place of `stopped`. The result below belongs to the old
  // object, isn't found by identity, and is left out: else the later change would seem put back.
  GUIDE_OPS.ui_note({ label: "Chat", undo: true });
  showStoppedResult(stopped, "Put back");
  expect(guideNow().stopped).toEqual([{ ai: "Chat" }]);
  vi.advanceTimersByTime(20_000);

  // Its first change was still on its way.
  show();
  stopGuide(true);
  // The AI is still kept out and can't take the bar, but what it changed is offered beside it.
  GUIDE_OPS.ui_note({ label: "Chat", undo: true });
  expect(guideNow()).toMatchObject({ on: false, stopped: [{ ai: "Chat" }] });
});

test("what could not be put back yet stays offered, and goes back into its AI's bar", () => {
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  showUndoResult("Not yet: EA", true);
  // An hour is far beyond the offer's half minute. An offer marked unfinished outlives both
  // countdowns and moves from the bar into the list as the guide ends.
  vi.advanceTimersByTime(3_600_000);
  const [offer] = guideNow().stopped;
  expect(guideNow()).toMatchObject({ on: false, stopped: [{ ai: "careful", unfinished: "Not yet: EA" }] });
  showStoppedResult(offer, "Not yet: EA, too", true);
  showGuide(careful, "Here");
  expect(guideNow()).toMatchObject({ undo: true, stopped: [] });
  stopGuide(true);
  // With a result the offer is finished, so the usual 30 s now end it.
  showStoppedResult(guideNow().stopped[0], "Put back");
  vi.advanceTimersByTime(30_000);
  expect(guideNow().stopped).toEqual([]);
});

test("whoever stops an outside AI that was acting reads that it trades on, also while another one works", () => {
  showGuide(careful, "Clicking", "act");
  stopGuide(true);
  // `untouched` says there is nothing to put back: the entry stands there just to tell that the AI
  // trades on.
  const told = { ai: "careful", untouched: true };
  expect(guideNow()).toMatchObject({ on: false, stopped: [told] });
  showGuide(sloppy, "Clicking", "act");
  expect(guideNow()).toMatchObject({ on: true, label: "sloppy", stopped: [told] });
  stopGuide(false);
  endUndoOffer();

  // Neither is told of. The first merely points, as the mode "act" was reset when its earlier
  // guide ended, and the second is the chat, which is no program of its own.
  for (const pointing of [() => showGuide(sloppy, "Here"), () => showGuide({ by: "chat" }, "Clicking", "act")]) {
    pointing();
    stopGuide(true);
    expect(guideNow().stopped).toEqual([]);
  }
});

test("a stop that comes as another AI has just taken the bar is for the one before", () => {
  const change = () => {
    GUIDE_OPS.ui_note({ ...careful, undo: true });
    vi.advanceTimersByTime(5000);
    showGuide(sloppy, "Clicking", "act");
  };
  change();
  // Within 500 ms of the change of bars, so the press is taken to be meant for `careful`. `sloppy`
  // keeps the bar and isn't stopped.
  vi.advanceTimersByTime(400);
  expect(stopAsSeen()).toMatchObject({ label: "careful" });
  expect(guideNow()).toMatchObject({ on: true, label: "sloppy", stopped: [{ ai: "careful" }] });
  expect(() => showGuide(careful, "There")).toThrow("the user stopped the guide");

  // Lets the stop of `careful` run out, without which its next note would be refused.
  vi.advanceTimersByTime(20_000);
  change();
  // At exactly 500 ms the press counts for the AI that is in the bar now.
  vi.advanceTimersByTime(500);
  expect(stopAsSeen()).toMatchObject({ label: "sloppy" });
  expect(guideNow()).toMatchObject({ on: false, stopped: [{ ai: "careful" }, { ai: "sloppy" }] });
});

test("the bar offers to put back the work of the AI that it names", () => {
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  // A note that says nothing of undo keeps the offer, as long as the same AI has the bar.
  GUIDE_OPS.ui_note({ ...careful, line: "Drawing" });
  expect(guideNow()).toMatchObject({ session: "careful", undo: true });
  GUIDE_OPS.ui_note({ ...sloppy, line: "Drawing" });
  expect(guideNow()).toMatchObject({ session: "sloppy", undo: false });
  GUIDE_OPS.ui_note({ ...sloppy, undo: true, hold: "Limit reached" });
  // Nor is another one said to have been held, or to operate what it only points at.
  showGuide(careful, "Here");
  expect(guideNow()).toMatchObject({ label: "careful", mode: "guide", hold: undefined });
  GUIDE_OPS.ui_note({ ...sloppy, undo: true });
  expect(guideNow()).toMatchObject({ label: "sloppy", mode: "act", line: "" });
  stopGuide(true);
  expect(guideNow().stopped).toMatchObject([{ ai: "careful" }, { ai: "sloppy", session: "sloppy" }]);
});

test("an AI that is stopped in its chat leaves no question; its work can be put back, and it may begin again", async () => {
  GUIDE_OPS.ui_note({ label: "Chat", undo: true });
  const asked = Promise.resolve(GUIDE_OPS.ui_ask({ kind: "alert", what: "Delete", label: "Chat", work: 7 }));
  // Gives up the work by its number. No stop by the user is noted against the AI, so `show()` may
  // follow at once without the 20 s.
  giveUp(7);
  await expect(asked).rejects.toThrow("the user stopped this");
  expect(guideNow()).toMatchObject({ on: false, ask: undefined, stopped: [{ ai: "Chat" }] });
  show();
  expect(guideNow().on).toBe(true);
});

test("the bar of an AI that was stopped after its click says so, and that the order may still come", () => {
  GUIDE_OPS.ui_note({ label: "Chat", undo: true });
  showCutShort({}, "Buy", true);
  expect(guideNow()).toMatchObject({ on: true, line: expect.stringMatching(/^Buy\. Dihentikan.*Mungkin/) });
  expect(isNotice(guideNow())).toBe(true);
  // This time nothing is on its way to the broker, so there is nothing to warn of and the guide
  // ends.
  showCutShort({}, "Buy", false);
  expect(guideNow().on).toBe(false);
});

test("what an AI has undone by itself is offered neither in the bar nor beside it", () => {
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  GUIDE_OPS.ui_note({ ...sloppy, undo: true });
  expect(guideNow()).toMatchObject({ undo: true, stopped: [{ ai: "careful" }] });
  // Covers both places: the offer of `careful` leaves the list, and that of `sloppy` is taken off
  // the bar, which itself stays.
  for (const ai of [careful, sloppy]) GUIDE_OPS.ui_note({ ...ai, undo: false });
  expect(guideNow()).toMatchObject({ on: true, undo: false, stopped: [] });
});

test("whoever has read that something wasn't done has stopped nobody, and isn't asked the same again", async () => {
  const alert = (what: string) => ask(what, "alert", careful);
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  const asked = alert("Delete");
  expect(isNotice(guideNow())).toBe(false);
  answerConsent(false);
  await asked;
  expect(isNotice(guideNow())).toBe(true);
  // Hides the bar but leaves the guide on. The refusals are therefore not cleared, and the same
  // question is still held back below.
  noteRead();
  expect([isBarShown(guideNow()), guideNow().stopped]).toEqual([false, []]);

  expect(await alert("Delete")).toContain("the user declined");
  noteRead();
  expect(GUIDE_OPS.ui_note({ ...careful, hold: "Limit reached" })).toEqual({ shown: true });
  noteRead();
  // What it does next shows that it is still held.
  showGuide(careful, "Here");
  expect(guideNow()).toMatchObject({ isRead: false, hold: "Limit reached" });
});

test("an AI that only points has the bar no longer than its note stands there, and what it changed is still offered", () => {
  // Pointing with no action: once the highlight is cleared, nothing is left for the bar to tell.
  const point = () => {
    showGuide(careful, "Close the gold now");
    setGuide({ target: {} as Element, text: "Close the gold now" });
    clearHighlight();
  };
  point();
  expect(isBarShown(guideNow())).toBe(false);
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  stopGuide(false, "goes on");
  // The offer moves into the bar as the AI comes back, and returns to the list as the bar goes.
  point();
  expect(isBarShown(guideNow())).toBe(false);
  expect(guideNow().stopped).toMatchObject([{ ai: "careful", goesOn: true }]);

  // An AI that has the bar in mode "act" stays in it when it then points, so clearing the
  // highlight leaves its bar up.
  showGuide(careful, "Clicking", "act");
  point();
  expect(isBarShown(guideNow())).toBe(true);
});

test("what the user has allowed leaves the bar once it is over, unless the bar tells something else by then", async () => {
  const allow = async (what: string) => {
    const asked = ask(what, "declined", careful);
    answerConsent(true);
    await asked;
  };
  const end = () => {
    GUIDE_OPS.ui_note({ ...careful, over: true });
    // Looks a second later, so that a bar which leaves with some delay counts as gone, too.
    vi.advanceTimersByTime(1000);
    return isBarShown(guideNow());
  };
  await allow("Sell");
  vi.advanceTimersByTime(20_000);
  expect(guideNow()).toMatchObject({ line: "Sell", isRead: false });
  expect(end()).toBe(false);

  await allow("Sell");
  // The bar now tells of something that wasn't done, which the user still has to read.
  GUIDE_OPS.ui_note({ ...careful, undone: "Sell" });
  expect(end()).toBe(true);

  await allow("Sell");
  // The open question must stay when the earlier action is reported as over, or its yes would have
  // nothing to answer.
  const next = ask("Sell", "order", careful);
  expect(end()).toBe(true);
  answerConsent(true);
  expect(await next).toBe("allowed");
});

test("a hold waits longer for the user than a guide does for its AI", () => {
  GUIDE_OPS.ui_note({ hold: "Limit reached" });
  // Nearly four times the 30 s after which a guide without a hold ends.
  vi.advanceTimersByTime(119_000);
  expect(guideNow()).toMatchObject({ on: true, hold: "Limit reached" });
  resumeGuide();
  // Resuming drops the hold and starts a fresh idle count, of which 1 s is left here.
  vi.advanceTimersByTime(29_000);
  expect(guideNow()).toMatchObject({ on: true, hold: undefined });
});

test("what an AI did stays to be put back while another has the bar, and is offered anew after a lock", () => {
  const offers = () => guideNow().stopped.flatMap(({ ai, goesOn }) => (goesOn ? ai : []));
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  vi.advanceTimersByTime(2000);
  GUIDE_OPS.ui_note({ ...sloppy, undo: true });
  expect(guideNow()).toMatchObject({ label: "sloppy", undo: true });
  expect(offers()).toEqual(["careful"]);
  // It only points at something: its earlier work is still there.
  showGuide(careful, "Here");
  expect(guideNow()).toMatchObject({ label: "careful", undo: true });
  expect(offers()).toEqual(["sloppy"]);

  // Stops the countdown of the list, and an offer added while it is held doesn't start it: both
  // outlast the hour.
  const unlock = holdUndoOffers();
  stopGuide(false, "goes on");
  vi.advanceTimersByTime(3_600_000);
  expect(offers()).toEqual(["sloppy", "careful"]);
  unlock();
  // Unlocking changes nothing in the guide's state, so the subscription at the top doesn't report
  // the user. Without this the offers would wait on unseen.
  noteUserIsHere();
  vi.advanceTimersByTime(29_000);
  expect(offers()).toHaveLength(2);
  vi.advanceTimersByTime(1000);
  expect(offers()).toEqual([]);
});

test("of two clients of one name, what each has changed is offered", () => {
  // Both have the same `who` and name, and differ in `session` alone, by which offers are told
  // apart.
  for (const session of ["first", "second"]) GUIDE_OPS.ui_note({ ...careful, session, undo: true });
  expect(guideNow()).toMatchObject({ session: "second", undo: true, stopped: [{ session: "first", goesOn: true }] });
});

test("what an AI changed is offered until its user has been there for half a minute, and then is theirs", () => {
  const lapsed: (string | undefined)[] = [];
  const stop = listen("zuv:undo-lapsed", ({ session }) => lapsed.push(session));
  isAtWork = false;
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  vi.advanceTimersByTime(3_600_000);
  expect(guideNow()).toMatchObject({ on: false, stopped: [{ ai: "careful", goesOn: true }] });
  // It goes on with its work.
  showGuide(careful, "Here");
  // Nobody has been there yet, so none of this hour nor of these 29 s counts against the offer.
  vi.advanceTimersByTime(29_000);
  expect(guideNow()).toMatchObject({ on: true, undo: true });
  noteUserIsHere();
  // The idle countdown ends 1 s into this and starts again for the 29 s that the offer still has.
  // So the bar goes exactly 30 000 ms after the user came, and not a millisecond sooner.
  vi.advanceTimersByTime(29_999);
  expect([guideNow().undo, lapsed]).toEqual([true, []]);
  vi.advanceTimersByTime(1);
  expect([guideNow().on, guideNow().stopped, lapsed]).toEqual([false, [], ["careful"]]);
  stop();
});

test("whoever has put back one AI's work has time for that of the other", () => {
  GUIDE_OPS.ui_note({ ...careful, undo: true });
  GUIDE_OPS.ui_note({ ...sloppy, undo: true });
  vi.advanceTimersByTime(29_000);
  // Starts the time of the bar's own offer anew. 58 s after it was made, it is thus 29 s old and
  // still there.
  showStoppedResult(guideNow().stopped[0], "Put back");
  vi.advanceTimersByTime(29_000);
  expect(guideNow()).toMatchObject({ label: "sloppy", undo: true });
});
