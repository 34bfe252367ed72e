import { eaVersionAtLeast } from "../../shared/ea-version.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { AccountRisk, RiskOverride } from "../../shared/risk.ts";
import { numberText, typedNumber } from "../base/numbers.ts";
import { Unsent } from "../base/state/unsent.ts";
import { loosenedText } from "./looser-limits.ts";

/** The newest expert that this window knows. */
export const LATEST_EA_VERSION = "1.27";

export const isEaOutdated = (version: string | null): boolean => !eaVersionAtLeast(version, LATEST_EA_VERSION);

interface OwnLimit {
  label: Phrase;
  /** Takes no fraction. */
  whole?: true;
  /** Empty means no limit. */
  optional?: true;
  inUsd?: true;
}

/** What an account's card sets, in this order. */
const OVERRIDE_FIELDS = {
  max_lot_per_order: { label: "Lot per order maks." },
  max_assistant_entries: { label: "Entry asisten maks.", whole: true },
  max_daily_loss_usd: { label: "Rugi harian maks. (USD)", optional: true, inUsd: true },
  max_risk_per_trade_usd: { label: "Risiko per order maks. (USD)", optional: true, inUsd: true },
  max_spread_points: { label: "Spread maks. (point)", whole: true, optional: true },
} as const satisfies Partial<Record<keyof RiskOverride, OwnLimit>>;

export type OwnField = keyof typeof OVERRIDE_FIELDS;
export const ownFields = Object.entries(OVERRIDE_FIELDS) as [OwnField, OwnLimit][];

/** What the card's form holds of an account's limits. */
export interface OwnForm {
  risk: AccountRisk;
  /** Whether the account is to have limits of its own. */
  own: boolean;
  /** What the account has of its own, or is to have. A field without a text follows the default limits. */
  texts: Partial<Record<OwnField, string>>;
}

export const ownForm = (risk: AccountRisk): OwnForm => ({
  risk,
  own: Object.keys(risk.override).length > 0,
  texts: Object.fromEntries(
    ownFields
      .filter(([field]) => field in risk.override)
      .map(([field]) => [field, numberText(risk.override[field] ?? null)]),
  ),
});

/** What stands in a field. */
export const ownText = ({ risk, texts }: OwnForm, field: OwnField): string =>
  texts[field] ?? numberText(risk.usual[field]);

/** Whether the form differs from the limits that hold now. */
export const isChanged = ({ risk, own, texts }: OwnForm): boolean => {
  const now = ownForm(risk);
  return own !== now.own || ownFields.some(([field]) => texts[field] !== now.texts[field]);
};

/** What was typed into accounts' cards and not saved. */
export const unsentOwnLimits = new Unsent<OwnForm | undefined>("own-limits");

/** The form after limits were saved elsewhere: fields that nobody typed into take what holds now. */
export function followedForm({ risk: before, own, texts }: OwnForm, risk: AccountRisk): OwnForm {
  const [old, now] = [ownForm(before), ownForm(risk)];
  const followed = ownFields.map(([field]) => [
    field,
    texts[field] === old.texts[field] ? now.texts[field] : texts[field],
  ]);
  return { risk, own: own === old.own ? now.own : own, texts: Object.fromEntries(followed) };
}

/**
 * The account's own limits as they are sent, or what is wrong with the first invalid field. Limits that the card
 * doesn't show stay as they are.
 */
export function ownLimits({ risk, own: wanted, texts }: OwnForm): { own: RiskOverride | null } | { error: string } {
  if (!wanted) return { own: null };
  const own: Record<string, unknown> = { ...risk.override };
  for (const [field, { label, whole, optional }] of ownFields) {
    delete own[field];
    const text = texts[field];
    if (text === undefined) continue;
    const value = typedNumber(text);
    if (value === undefined && !optional) return { error: t("{field}: wajib diisi.", { field: t(label) }) };
    if (value !== undefined && !Number.isFinite(value)) {
      return { error: t("{field}: isi dengan angka.", { field: t(label) }) };
    }
    if (whole && value !== undefined && !Number.isInteger(value)) {
      return { error: t("{field}: harus bilangan bulat.", { field: t(label) }) };
    }
    own[field] = value ?? null;
  }
  return { own };
}

/**
 * What gets looser without being typed now: the default limits, where the account gives up its own. With `isLeft` also
 * what stands in the form, since somebody else may have typed it.
 */
export function loosenedUnseen(form: OwnForm, isLeft: boolean): string {
  const wanted = ownLimits(form);
  if ("error" in wanted) return "";
  const { effective, usual } = form.risk;
  const own = wanted.own ?? {};
  return loosenedText(isLeft ? {} : own, effective, { ...usual, ...own });
}
