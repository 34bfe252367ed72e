import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { because, toUser } from "../../../shared/refusals/refusals.ts";
import { failed } from "../../../shared/result.ts";
import { actorNow } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { joined } from "../../base/joined.ts";
import { caseGoesOnText } from "../case-goes-on.ts";
import { mayLetWait, mayTrade } from "../case-pin.ts";
import { awaitCopy, copyLagsText, placeCopy } from "../ea/copies.ts";
import { copyKind } from "../ea/kinds.ts";
import { conditionMet } from "../evaluate.ts";
import { farLevelText, farMoveText, farValueText } from "../far-level.ts";
import {
  type AlertCondition,
  type AlertNotify,
  alertCondition,
  conditionNeedsCandles,
  expiryTime,
  isChannelOp,
  isHappening,
  isMoveOp,
  newAlertId,
  newAlertRecord,
  opensTeamCase,
  priceAlert,
} from "../records.ts";
import { addAlert, loadAlertDefaults, patchAlert, priceAlerts, saveAlertDefaults } from "../store.ts";
import { alertTitle, conditionSummary } from "../texts.ts";
import { typedFigure } from "../typed-figure.ts";
import { willWaitText } from "../will-wait.ts";
import { notStoredText } from "../words.ts";
import type { AlertChoices } from "./draft.ts";
import {
  type ConditionRowForm,
  conditionRowForm,
  firstRow,
  PRICE,
  readConditionRow,
  rowOfCondition,
} from "./row-form.ts";

/** All that the dialog holds, as it is typed and ticked. */
export const alertForm = priceAlert
  .pick({ trigger: true, expiry: true, name: true, message: true, notify: true })
  .extend({
    main: conditionRowForm,
    extras: z.array(conditionRowForm).readonly(),
    /** YYYY-MM-DD. */
    date: z.string(),
    eaCopy: z.boolean(),
  });
export type AlertForm = z.output<typeof alertForm>;

function localDate(at: number): string {
  const offsetMs = new Date(at).getTimezoneOffset() * 60_000;
  return new Date(at - offsetMs).toISOString().slice(0, 10);
}

export function firstForm(choices: AlertChoices): AlertForm {
  const { edit } = choices;
  if (!edit) {
    const usual = { trigger: "once", expiry: "month", date: "", name: "", message: "", eaCopy: false } as const;
    return { ...usual, main: firstRow(choices), extras: [], notify: loadAlertDefaults() };
  }
  const { trigger, expiry, expires, name, message, notify, and = [] } = edit;
  return {
    ...{ trigger, expiry, name, message, notify, eaCopy: false },
    // Only its condition: a firing is no change of this row.
    main: rowOfCondition(alertCondition.parse(edit), choices),
    extras: and.map((condition) => rowOfCondition(condition, choices)),
    date: expiry === "date" && expires !== null ? localDate(expires) : "",
  };
}

const readsWell = (read: AlertCondition | string) => typeof read !== "string";

/** With the starting level until there is another. That is a price: no distance, and no study's value. */
function unreadCondition({ op, src, bars }: ConditionRowForm, { sources, price }: AlertChoices): AlertCondition {
  const isPrice = src === PRICE && !isMoveOp(op);
  return { op, price: isPrice ? price : Number.NaN, source: sources[src], bars: typedFigure(bars, 0) || undefined };
}

/** The conditions in words, as far as they can be read yet. */
export function previewSummary({ main, extras }: AlertForm, choices: AlertChoices): string {
  const read = readConditionRow(main, choices);
  const cond = readsWell(read) ? read : unreadCondition(main, choices);
  const and = extras.map((row) => readConditionRow(row, choices)).filter(readsWell);
  return conditionSummary({ ...newAlertRecord({ ...choices, id: "", cond, now: 0 }), and });
}

/** The expert knows one thing: a level above or below the bid, once. None where the form asks for more. */
function eaLevelOf({ main, extras, trigger }: AlertForm, choices: AlertChoices): number | undefined {
  const cond = readConditionRow(main, choices);
  if (extras.length > 0 || trigger !== "once" || !readsWell(cond)) return undefined;
  return conditionNeedsCandles(cond) || isChannelOp(cond.op) ? undefined : cond.price;
}

/** Whether the expert can keep a copy as the price stands, as far as that is known. */
export function eaCanKeep(form: AlertForm, choices: AlertChoices, bid: number | undefined): boolean {
  const level = eaLevelOf(form, choices);
  return (
    level !== undefined && (bid === undefined || level === bid || copyKind(form.main.op, level, bid) !== undefined)
  );
}

/**
 * The copy that can be set with a new alert. It has no kind while the price stands at its level or must come back first, or
 * MT5 is away.
 */
export function eaCopyOf(form: AlertForm, choices: AlertChoices, bid: number | undefined) {
  const value = eaLevelOf(form, choices);
  if (choices.edit || value === undefined) return;
  if (bid === undefined) {
    // What was ticked while MT5 was there is wanted all the same.
    return form.eaCopy && choices.account !== undefined
      ? { kind: undefined, value, symbol: choices.symbol }
      : undefined;
  }
  const kind = copyKind(form.main.op, value, bid);
  // What holds already fires at once, and needs no copy, unless it has to wait for the team's sake.
  const waits = value === bid || isHappening(form.main.op) || form.notify.team !== undefined;
  if (!kind && (!waits || choices.account === undefined)) return;
  return { kind, value, symbol: choices.symbol };
}

/** Whether what the alert waits for has happened while the bid went from one to the other. It would wait for a next time. */
export function hasHappened(
  { main }: AlertForm,
  choices: AlertChoices,
  before: number | undefined,
  bid: number,
): boolean {
  const cond = readConditionRow(main, choices);
  if (before === undefined || !readsWell(cond) || conditionNeedsCandles(cond) || !isHappening(cond.op)) return false;
  return conditionMet(cond, { prev: before, now: bid }, choices.digits);
}

/**
 * What to ask before the alert waits for what the symbol's price, as far as that is known, or a study may never do. A
 * figure that it had already was meant.
 */
export function farText(
  { main, extras }: AlertForm,
  choices: AlertChoices,
  price: number | undefined,
): string | undefined {
  const { symbol, digits } = choices;
  const questions = [main, ...extras].flatMap((row) => {
    const cond = readConditionRow(row, choices);
    if (!readsWell(cond) || cond.line || cond.op === "event") return [];
    const { source, op } = cond;
    const isMove = isMoveOp(op);
    const questionOf = (figure: number) => {
      if (source) return isMove ? undefined : farValueText(figure, source);
      return price === undefined ? undefined : (isMove ? farMoveText : farLevelText)(figure, { symbol, price, digits });
    };
    return [cond.price, cond.price2 ?? cond.price]
      .filter((figure) => figure !== row.stored?.price && figure !== row.stored?.price2)
      .map(questionOf);
  });
  return questions.find(Boolean);
}

/** `text` with the placeholder at `at`, and where the caret stands after it. */
export function withPlaceholder(text: string, at: number, placeholder: string) {
  const before = text.slice(0, at);
  const head = before + (/\S$/.test(before) ? " " : "") + placeholder;
  return { text: head + text.slice(at), caret: head.length };
}

interface Circumstances {
  bid: number | undefined;
  /** Telegram is offered, and a bot is stored. */
  telegramReady: boolean;
  now: number;
  /** Why nobody watches it for now. */
  unwatched?: string;
  /** What to say to an Enter that isn't enough for an alert which may end in orders. */
  enterAlone?: string;
}

/** A changed alert forgets what its old condition had. */
const NO_CONDITION = { price2: undefined, bars: undefined, source: undefined, event: undefined, line: undefined };

/** The fields of an alert that the dialog decides, or the first thing that is wrong. */
function readForm(form: AlertForm, choices: AlertChoices, { telegramReady, now }: Circumstances) {
  const { trigger, expiry, date } = form;
  const cond = readConditionRow(form.main, choices);
  if (!readsWell(cond)) return cond;
  const extras = form.extras.map((row) => readConditionRow(row, choices));
  const problem = extras.find((read) => typeof read === "string");
  if (problem) return t("Syarat tambahan: {problem}", { problem });

  if (expiry === "date" && !date) return t("Pilih tanggal berakhirnya alert.");
  // In another time zone the same date would end at another time.
  const isSameEnd = expiry === "date" && date === firstForm(choices).date;
  const expires = isSameEnd ? (choices.edit?.expires ?? null) : expiryTime(expiry, date, now);
  if (expires !== null && expires <= now) return t("Tanggal berakhir sudah lewat.");

  const notify: AlertNotify = {
    ...form.notify,
    telegram: form.notify.telegram && telegramReady,
    team: form.notify.team?.trim() || undefined,
  };
  if (!(notify.toast || notify.sound || notify.system || notify.telegram || notify.team)) {
    return t("Pilih paling sedikit satu cara pemberitahuan; tanpa itu alert hanya tercatat di Log.");
  }

  const message = form.message.trim();
  return {
    ...NO_CONDITION,
    ...cond,
    ...{ trigger, expiry, expires, notify },
    and: extras.length > 0 ? extras.filter(readsWell) : undefined,
    name: form.name.trim(),
    // A text that wasn't edited is stored empty, so that it follows later changes of the conditions.
    message: message === previewSummary(form, choices) ? "" : message,
    // Whoever saves the dialog stands for its words.
    byAi: actorNow() && (true as const),
    // What its user has paused stays so until they resume it: a new text must not set the team to work.
    ...(choices.edit?.state !== "paused" && { state: "active" as const }),
    account: choices.account,
    ...{ firedBid: undefined, lastStamp: undefined },
  };
}

/** The alert is stored before the expert is asked: a save that fails leaves nothing there that the next would double. */
export async function submitAlertDialog(
  form: AlertForm,
  choices: AlertChoices,
  circumstances: Circumstances,
): Promise<{ ok: boolean; text: string }> {
  const fields = readForm(form, choices, circumstances);
  if (typeof fields === "string") return { ok: false, text: fields };

  const { edit } = choices;
  const waiting = { state: fields.state ?? ("paused" as const), notify: fields.notify };
  if (circumstances.enterAlone && (await mayTrade(waiting))) return { ok: false, text: circumstances.enterAlone };
  if (!(await mayLetWait(waiting))) {
    return { ok: false, text: toUser(because("pin_not_given")) };
  }
  // The alert may have fired while the dialog was open, or have been deleted: whoever saves it wants it kept.
  const stored = priceAlerts.get().find(({ id }) => id === edit?.id);
  const alert = {
    ...(stored ?? edit ?? newAlertRecord({ ...choices, id: newAlertId(), cond: fields, now: circumstances.now })),
    ...fields,
  };
  if (!(await (stored ? patchAlert(alert.id, fields) : addAlert(alert)))) return { ok: false, text: notStoredText() };
  saveAlertDefaults(form.notify);

  const title = alertTitle(alert);
  const isPaused = alert.state === "paused";
  // Who takes the team off an alert, or changes a paused one, may think that nothing is on its way any more.
  const goesOn = isPaused || !opensTeamCase(alert) ? await caseGoesOnText(alert) : undefined;
  if (isPaused) return { ok: true, text: joined(" ", t("Alert diubah: {title}. Masih dijeda.", { title }), goesOn) };
  const done = edit ? t("Alert diubah: {title}.", { title }) : t("Alert dipasang: {title}.", { title });
  const watched = circumstances.unwatched ?? t("Dipantau selama aplikasi berjalan.");
  const saved = joined(" ", done, watched, willWaitText(alert, circumstances.bid), goesOn);
  const copy = form.eaCopy && eaCopyOf(form, choices, circumstances.bid);
  if (!copy) return { ok: true, text: joined(" ", saved, copyLagsText(alert.id)) };
  const { account } = choices;
  const { symbol, kind, value } = copy;
  if (!kind) {
    if (account !== undefined) awaitCopy(alert.id, { account, symbol });
    const waits =
      circumstances.bid === undefined
        ? copyLagsText(alert.id)
        : t("Di EA MetaTrader baru dipasang setelah harga kembali melewati levelnya.");
    return { ok: true, text: joined(" ", saved, waits) };
  }
  const level = { kind, value };
  const set =
    account === undefined
      ? callTool("set_alert", { ...level, symbol })
      : placeCopy(alert.id, { account, symbol }, level);
  const answer = await set.catch(failed);
  const isTriedAgain = account !== undefined && !actorNow();
  const copied = answer.ok
    ? t("Juga dipasang di EA MetaTrader.")
    : t(isTriedAgain ? "Belum terpasang di EA, ZUV terus mencoba: {error}" : "Di EA gagal dipasang: {error}", {
        error: answer.error,
      });
  return { ok: true, text: `${saved} ${copied}` };
}
