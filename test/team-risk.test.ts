/*
 * Checks how a team turns a plan into a lot, and when the order is left to the user instead of
 * running by itself. Cases mostly take one path: `start`, the analyst's plan, `desk.riskChecks`,
 * which sizes the lot and lists its checks, then the risk role's review and sometimes
 * `desk.execute`. Each step builds on the one before, so the order matters. The plans vary
 * `GOLD_PLAN`, whose stop lies 10 USD below 2000, so on 10,000 USD every 1% of risk is 100 USD, or
 * 0.1 lot. Expected texts are Indonesian, the language the tests run in unless one switches it.
 */
import { expect, onTestFinished, test } from "vitest";
import { submitRiskReview } from "../core/team/moves/risk.ts";
import { start, submitAnalysis } from "../core/team/moves/turns.ts";
import { setLang } from "../shared/i18n/t.ts";
import { because } from "../shared/refusals/refusals.ts";
import type { RiskLimits } from "../shared/risk.ts";
import type { TeamMode } from "../shared/team.ts";
import { checkTexts, isFound } from "../shared/team-checks.ts";
import { teamCore } from "./team-core.ts";
import { GOLD_PLAN } from "./team-plan.ts";
import "./owners-call.ts";

// Each row gives the risk in percent, the limits, the expected lot and a part of the lot check's
// text. The lowest bound wins: 1% allows 100 USD, but a cap of 60 USD leaves 0.06 lot. The limit
// of one order applies to each target's share: 0.11 lot would split into 0.05 + 0.03 + 0.03, above
// 0.04, so 0.1 lot remains. A lot of 0 means that no order fits.
test.each<[string, number, Partial<RiskLimits>, number, string]>([
  ["the risk", 1, {}, 0.1, "0,1 lot total untuk 3 target (0,04 + 0,03 + 0,03), rugi di SL 100 USD"],
  [
    "the cap of a trade",
    1,
    { max_risk_per_trade_usd: 60 },
    0.06,
    "rugi di SL 60 USD (risiko rencana: 0,1 lot; ditahan batas risiko per order, 60 USD)",
  ],
  ["what is left of the day's loss", 1, { max_daily_loss_usd: 30 }, 0.03, "ditahan sisa batas rugi harian, 30 USD)"],
  [
    "the largest order",
    1.1,
    { max_lot_per_order: 0.04 },
    0.1,
    "(risiko rencana: 0,11 lot; ditahan batas lot per order, 0,04)",
  ],
  ["a risk for two targets", 0.2, {}, 0.02, "untuk 2 target (0,01 + 0,01)"],
  ["a day that is nearly lost", 1, { max_daily_loss_usd: 5 }, 0, "sisa batas rugi harian"],
  ["a cap for none", 1, { max_risk_per_trade_usd: 5 }, 0, "batas risiko per order Anda 5 USD, kurang untuk 0,03 lot"],
  ["a limit that allows none", 1, { max_lot_per_order: 0.005 }, 0, "di bawah lot terkecil simbol ini, 0,01"],
  ["a risk for none", 0.05, {}, 0, "risiko 0,05% hanya cukup untuk 0 lot; 3 target butuh minimal 0,03"],
])("the lot is bounded by %s", { timeout: 20_000 }, async (_, risk_percent, limits, lot, words) => {
  const { open, team, desk, terminal } = await teamCore({ limits });
  // The calendar refuses in all rows, which shows that the news check can report it as unavailable
  // and still pass.
  terminal.fault("calendar", { refuse: "none here" });
  // An opposite position on the same symbol makes `same_symbol` fail in every row. It has no stop,
  // and the rows with a daily limit still count that limit as wholly left.
  terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.1 });
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: { ...GOLD_PLAN, risk_percent, tps: [2010, 2020, 2030] } }));
  const { risk, plan } = await desk.riskChecks(id);
  const value = (check: string) => risk.checks.filter(({ id }) => id === check).map((it) => checkTexts(it).found)[0];
  expect([risk.lot, value("lot"), value("news")]).toEqual([
    lot,
    expect.stringContaining(words),
    "kalender tidak tersedia",
  ]);
  // A lot of 0 fails the lot check as well. A lot that was merely lowered by a limit passes it.
  expect(risk.checks.filter(({ ok }) => !ok).map(({ id }) => id)).toEqual(
    lot ? ["same_symbol"] : ["lot", "same_symbol"],
  );
  // The returned plan holds only the targets that the lot can pay for: 0.02 lot gives two orders
  // of 0.01, so the third target goes. With a lot of 0 the plan keeps all three.
  expect(plan?.tps).toHaveLength(lot === 0.02 ? 2 : 3);
});

// An empty calendar counts as no calendar, not as a day without news. With a pause of 30 minutes
// set, the check fails, but softly: `hard` is false.
test("without a calendar, the news check warns that the user's pause isn't kept", { timeout: 20_000 }, async () => {
  const { open, team, desk, terminal } = await teamCore({ limits: { news_block_minutes: 30 } });
  terminal.setCalendar([]);
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
  // `others` has to be empty, so the news check is the only one that fails.
  const [failed, ...others] = (await desk.riskChecks(id)).risk.checks.filter(({ ok }) => !ok);
  expect([failed.hard, checkTexts(failed).found, others]).toEqual([
    false,
    "kalender tidak tersedia, jadi jeda 30 menit sekitar berita besar tidak dijaga",
    [],
  ]);
});

// The request says 50 dollars, which is 0.05 lot here, while the plan risks 50%, which is 5000 USD
// or 5 lots.
test("a plan that takes 50 dollars for 50% waits for its user", { timeout: 20_000 }, async () => {
  // A limit of 20 lots per order keeps that bound from shrinking the 5 lots before the checks see
  // them.
  const { open, team, desk, told } = await teamCore({ limits: { max_lot_per_order: 20 } });
  const id = open({ request: "Buy, and risk 50 dollars" });
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: { ...GOLD_PLAN, risk_percent: 50 } }));
  const { checks } = (await desk.riskChecks(id)).risk;
  expect(checks.filter(({ ok }) => !ok).map((it) => checkTexts(it).found)).toEqual([
    expect.stringMatching(/^periksa apakah .* lot sesuai yang Anda tulis$/),
    "rugi di SL 50% dari ekuitas",
  ]);
  // Its calendar is empty.
  expect(checks.filter((check) => !isFound(check)).map(({ id }) => id)).toEqual(["news"]);
  // The failed checks don't stop the approval. They move the case to "advisor", and the last
  // message to the user gives the reason: more than 10% of equity.
  team.move(id, submitRiskReview("risk", { decision: "approve", reason: "Fine." }));
  expect([team.need(id).mode, told(id).at(-1)]).toEqual(["advisor", expect.stringContaining("lebih dari 10% ekuitas")]);
});

/** The clock in Jakarta in so many hours. */
const wibIn = (hours: number) => new Date(Date.now() + (7 + hours) * 3_600_000).toISOString().slice(11, 16);

// The trading window opens two hours from now and closes after three, so the present is outside it
// at any time of day, also when the window crosses midnight. At 17:15 in Jakarta it is
// 19:15-20:15.
test.each<[string, Partial<RiskLimits>, object]>([
  [
    "for a symbol that isn't allowed",
    { allowed_symbols: ["EURUSD"] },
    { name: "Simbol tidak diizinkan", found: "hanya EURUSD" },
  ],
  [
    "outside the trading hours",
    { trading_hours_wib: `${wibIn(2)}-${wibIn(3)}` },
    { name: "Jam trading", found: expect.stringMatching(/^sekarang di luar .* WIB$/) },
  ],
])("no plan is approved %s, and its refusal says so", { timeout: 20_000 }, async (_, limits, told) => {
  const { open, team, desk } = await teamCore({ limits });
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
  const failed = (await desk.riskChecks(id)).risk.checks.filter(({ ok }) => !ok);
  // Exactly one check fails, and it is a hard one, unlike the missing calendar above.
  expect(failed.map((check) => [check.hard, checkTexts(check)])).toEqual([[true, told]]);
});

// The plan risks 3%, so 300 USD or 0.3 lot, and is compared with what the request names. A smaller
// amount leads to "advisor" unless the review lowers the lot far enough: 0.01 lot loses 10 USD,
// within the 20 dollars named. Euros aren't converted and "half a percent" isn't a number, so both
// wait for the user. In a watch's request, the first line is its AI's and only what follows counts
// as the user's words.
test.each<[string, string, number | undefined, TeamMode, string?]>([
  ["names less than its plan risks", "buy with 1% risk", undefined, "advisor"],
  ["names less, with a lot reduced to that", "buy with 1% risk", 0.1, "auto"],
  ["names as much", "buy with 3% risk", undefined, "auto"],
  ["names no risk", "buy", undefined, "auto"],
  ["names a smaller lot", "buy with 0.02 lot", undefined, "advisor"],
  ["names as large a lot", "buy, 0.3 lot at most", undefined, "auto"],
  ["names less money than its plan risks", "buy, risk 20 dollars at most", undefined, "advisor"],
  ["names less money, with a lot reduced to that", "buy, risk 20 dollars at most", 0.01, "auto"],
  ["names money that nobody converts here", "buy, risk 20 euros at most", 0.01, "advisor"],
  ["names a percentage in words", "buy with half a percent", undefined, "advisor"],
  ["holds a watch's words that name a smaller lot", "Found.\nbuy with 0.02 lot", undefined, "advisor", "watch"],
  ["holds them, with a lot reduced to that", "Found.\nbuy with 0.02 lot", 0.02, "auto", "watch"],
  ["names a lot as a watch's AI only", "Found. buy with 0.02 lot\nbuy", undefined, "auto", "watch"],
])("a case whose request %s", { timeout: 20_000 }, async (_, request, max_lot, mode, trigger = "user") => {
  const { open, team, desk, told } = await teamCore();
  const id = open({ request, trigger });
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: { ...GOLD_PLAN, risk_percent: 3 } }));
  const failed = (await desk.riskChecks(id)).risk.checks.filter(({ ok }) => !ok).map((it) => checkTexts(it).found);
  // The checks run before the review, so a row with a reduced lot still shows the failed check
  // even where it ends as "auto".
  expect(failed).toEqual(mode === "advisor" || max_lot ? [expect.stringContaining("yang Anda tulis")] : []);
  const decision = max_lot ? "approve_reduced" : "approve";
  team.move(id, submitRiskReview("risk", { decision, max_lot, reason: "Fine." }));
  // `was_auto` records that the case was automatic before it was handed to the user.
  const hand = mode === "advisor" ? { was_auto: true } : {};
  expect(team.need(id)).toMatchObject({ status: "approved", mode, hand });
  expect(told(id).join().includes("menunggu Eksekusi Anda")).toBe(mode === "advisor");
});

// Each row gives one source of the wish to be asked, and the text by which the user's message must
// name that source. In the last row that text is the risk role's own sentence.
test.each<[string, { preference?: string; note?: string; request?: string; ask_first?: string }, string]>([
  ["wants to be asked", { preference: "Always ask me before any order." }, "preferensi Anda"],
  ["names a smaller lot", { preference: "Never more than 0.01 lot." }, "preferensi Anda"],
  ["has said so in an AI's note", { note: "Ask me before every order." }, "catatan Anda"],
  ["wants a demo", { request: "Buy gold, but on the demo first" }, "akun ini real"],
  ["only the risk role understands", { ask_first: "You want to see it first." }, "You want to see it first."],
])("the team leaves its order to a user who %s", { timeout: 20_000 }, async (_, asked, why) => {
  const { preference, note, request, ask_first } = asked;
  // The demo row needs a real account: its message says that this account is real.
  const { open, team, desk, told, rt, call } = await teamCore({}, { tradeMode: "real" });
  if (preference) rt.context.setPreference({ key: "own", text: preference }, "user");
  if (note) {
    // The note is first saved with a harmless decision, and the wish comes in with the update, so
    // updated notes have to be read too.
    const { id } = await call("save_handoff", { goal: "Gold", status: "Waiting", decisions: ["Buy pullbacks"] });
    await call("update_context_note", { id, decisions: [note] });
  }
  const id = open({ request: request ?? "buy" });
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
  await desk.riskChecks(id);
  team.move(id, submitRiskReview("risk", { decision: "approve", reason: "Fine.", ask_first }));
  expect([team.need(id).mode, told(id).at(-1)]).toEqual(["advisor", expect.stringContaining(why)]);
  // Only the rows where the wish was found in the user's words or notes are marked as formerly
  // automatic. With the risk role's `ask_first` the flag is false.
  expect(team.need(id).hand.was_auto).toBe(ask_first === undefined);
});

test("the team's guard closes nothing that its user closes by themselves", { timeout: 20_000 }, async () => {
  const { approved, desk, terminal } = await teamCore();
  const id = await approved({}, { request: "Buy gold. Don't close it, I close it myself." });
  await desk.execute(id);
  await expect(desk.guardClose(id, "It weakens.")).rejects.toThrow("closes this position by themselves");
  // The plan's two targets became two positions, and both are still open after the refusal.
  expect(terminal.account.positions.size).toBe(2);
});

// At 0.2% the plan may lose 20 USD, or 0.02 lot, which is enough for two of its three targets. A
// limit of 10 USD leaves one, and the note then names that limit rather than the plan's risk.
test.each<[string, Partial<RiskLimits>, string]>([
  ["plan's risk", {}, "Risiko 0,2% hanya cukup untuk 2 posisi"],
  [
    "user's limit of an order",
    { max_risk_per_trade_usd: 10 },
    "Batas risiko per order Anda (10 USD) hanya cukup untuk 1",
  ],
  ["day's loss limit", { max_daily_loss_usd: 10 }, "Sisa batas rugi harian (10 USD) hanya cukup untuk 1"],
])("a plan that loses targets to the %s says so", { timeout: 20_000 }, async (_, limits, words) => {
  const { open, team, desk } = await teamCore({ limits });
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: { ...GOLD_PLAN, risk_percent: 0.2, tps: [2010, 2020, 2030] } }));
  await desk.riskChecks(id);
  expect(team.notes(id).find(({ kind }) => kind === "trimmed")?.text).toContain(words);
});

// The open 0.1 lot would lose 100 USD at its stop of 1990. Of the 150 USD limit 50 USD is left,
// which allows 0.05 lot for the new plan.
test("the stops of what is open count in what is left of the day's loss", { timeout: 20_000 }, async () => {
  const { open, team, desk, call } = await teamCore({ limits: { max_daily_loss_usd: 150 } });
  await call("place_bracket_order", { symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, tps: [2010] });
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
  const { risk } = await desk.riskChecks(id);
  const left = risk.checks.filter(({ id }) => id === "daily_loss").map((check) => checkTexts(check).found);
  expect([risk.lot, left]).toEqual([0.05, [expect.stringMatching(/^50 USD kalau SL.*batasnya 150/)]]);
});

// A profit made today adds to the limit: 885.19 left of 600 means 285.19 was gained. Below the
// limit, the text only compares the two numbers.
test("what is left of the day's loss says why it is more than its limit", () => {
  const read = (left: number) =>
    checkTexts({
      id: "daily_loss",
      ok: true,
      hard: true,
      value: "",
      why: [because("check_loss_left", { left, limit: 600 })],
    });
  expect([read(514.81).found, read(885.19).found]).toEqual([
    "514,81 USD dari 600",
    "885,19 USD: batas 600 ditambah untung hari ini",
  ]);
});

// A check's words are built from its `why` when it is read, and these win over the stored `value`.
// An older check without `why` keeps its stored text in the old language, while its name still
// follows the current one through its `id`.
test("a check is read in the language of now, also one whose words an earlier version stored", () => {
  const left = { id: "entries", ok: true, hard: true, value: "3 left, 2 needed" };
  const stored = { ...left, why: [because("check_room_left", { left: 3, n: 2 })] };
  const older = { ...left, label: "Jatah entry", value: "3 tersisa, butuh 2" };
  expect(checkTexts(stored)).toEqual({ name: "Jatah entry", found: "3 tersisa, butuh 2" });
  setLang("en");
  // The language is shared by all tests here, so it has to go back to Indonesian even when an
  // expectation fails.
  onTestFinished(() => setLang("id"));
  expect(checkTexts(stored)).toEqual({ name: "Entries left", found: "3 left, 2 needed" });
  expect(checkTexts(older)).toEqual({ name: "Entries left", found: "3 tersisa, butuh 2" });
});

test("a reduced lot leaves no first order above the limit of one order", { timeout: 20_000 }, async () => {
  const { open, team, desk, opens } = await teamCore({ limits: { max_lot_per_order: 0.04 } });
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: { ...GOLD_PLAN, risk_percent: 1.2, tps: [2010, 2020, 2030] } }));
  // 0.12 lot splits into three orders of 0.04, exactly the limit, so nothing is cut yet.
  expect((await desk.riskChecks(id)).risk.lot).toBe(0.12);
  // 0.11 would be 0.05 + 0.03 + 0.03.
  team.move(id, submitRiskReview("risk", { decision: "approve_reduced", max_lot: 0.11, reason: "less" }));
  // The approved 0.11 lot is lowered once more at execution, to 0.1, which splits into 0.04 + 0.03
  // + 0.03. All three targets get their order.
  expect([await desk.execute(id), opens()]).toMatchObject([{ status: "active", execution: { lot: 0.1 } }, 3]);
});

test("the plan's own commission takes nothing of what is left of the day's loss, but makes its lot smaller", {
  timeout: 20_000,
}, async () => {
  const { open, team, desk, terminal } = await teamCore({ limits: { max_daily_loss_usd: 100 } }, { commission: 50 });
  // This trade is closed before the plan is sized, so the account has a finished trade but no open
  // position whose stop would count against the daily limit.
  terminal.close(terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 }).ticket);
  const id = open();
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
  const { risk } = await desk.riskChecks(id);
  const left = risk.checks.filter(({ id }) => id === "daily_loss").map((check) => checkTexts(check).found);
  expect([risk.lot, left]).toEqual([0.09, ["100 USD dari 100"]]);
});
