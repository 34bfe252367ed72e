/*
 * Brings what callers hand in to bounded, uniform records before the store writes them. Free text
 * and lists are cut silently to fixed bounds, and optional parts that are missing get a default.
 * An input left without its essentials is refused by a throw, and so is an attachment above its
 * limit, whose content is not shortened.
 */
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import {
  type AttachmentInput,
  MAX_ATTACHMENT,
  type NoteBody,
  type StrategyBody,
  type StrategyInput,
} from "./records.ts";

const cut = (text: string | undefined, length: number): string => (text ?? "").trim().slice(0, length);

/**
 * Blanks are dropped before counting, so they use up no places: [" a ", " "] gives ["a"].
 */
const cutList = (texts: string[] | undefined, length: number, count: number): string[] =>
  (texts ?? [])
    .map((text) => cut(text, length))
    .filter(Boolean)
    .slice(0, count);

export function cleanNote(input: Partial<NoteBody>): NoteBody {
  const goal = cut(input.goal, 1000);
  const status = cut(input.status, 2000);
  if (!goal && !status) throw refuse("note_empty");
  return {
    goal,
    decisions: cutList(input.decisions, 400, 20),
    status,
    open: cutList(input.open, 400, 20),
    symbols: cutList(input.symbols, 40, 10),
    prices: (input.prices ?? []).slice(0, 10),
    strategy_id: input.strategy_id ?? null,
    ...(input.changed_by && { changed_by: input.changed_by }),
  };
}

/**
 * Each run of other characters becomes one hyphen, so stripping one per end is enough: " Default
 * SL/TP! " gives "default-sl-tp". A key of signs alone ends up empty.
 */
export const cleanKey = (key: string): string =>
  key
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, 60);

export function cleanPreference(input: { key: string; text: string }): { key: string; text: string } {
  const key = cleanKey(input.key);
  const text = cut(input.text, 600);
  if (!key || !text) throw refuse("preference_empty");
  return { key, text };
}

export function cleanStrategy(input: StrategyInput): StrategyBody {
  const name = cut(input.name, 80);
  if (!name) throw unfit("a strategy needs a name");
  const symbol = input.symbol.trim();
  if (!symbol) throw unfit("a strategy needs its symbol");
  const params = Object.entries(input.params ?? {})
    .slice(0, 40)
    .map(([key, value]) => [key.slice(0, 40), typeof value === "string" ? value.slice(0, 300) : value] as const);
  // The store compares strategies by their JSON text, so the order of these fields has to stay
  // fixed.
  return {
    name,
    kind: cut(input.kind?.toLowerCase(), 30) || "other",
    symbol,
    side: input.side,
    params: Object.fromEntries(params),
    rules: cut(input.rules, 3000),
    assumptions: cut(input.assumptions, 1500),
    test_result: cut(input.test_result, 3000),
  };
}

export function cleanAttachment({ name, kind, content, note }: AttachmentInput) {
  if (!content) throw unfit("the attachment is empty");
  if (content.length > MAX_ATTACHMENT) {
    throw refuse("attachment_too_long", { most: MAX_ATTACHMENT, length: content.length });
  }
  return {
    name: cut(name.replace(/[/\\]/g, "_"), 80) || "file",
    kind: cut(kind?.toLowerCase(), 20) || "note",
    bytes: content.length,
    note: cut(note, 300) || null,
    content,
  };
}
