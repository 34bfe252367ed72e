import { z } from "zod";
import type { Reason } from "./refusals/wording.ts";
import type { OrderFate } from "./result.ts";
import { UI_SOURCES } from "./settings.ts";

/** How an AI reads and operates the window's controls: what the tools ask, and what the window answers. */

/** How long an AI that its user has stopped stays out of their screen and data. */
export const STOP_HOLD_MS = 20_000;

export const UI_KEYS = ["Enter", "Escape", "ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight"] as const;

const ROLES = [
  "button",
  "link",
  "tab",
  "checkbox",
  "radio",
  "switch",
  "combobox",
  "textbox",
  "searchbox",
  "spinbutton",
  "slider",
  "menuitem",
  "heading",
  "dialog",
] as const;

const ref = z.string().describe("From get_ui_tree or find_ui");
const stepNumber = z.int().min(1).max(20).optional();

/** The fields of each request, by its `op`. The main process adds whose work it is and what that AI may do. */
export const UI_FIELDS = {
  ui_tree: {
    region: z
      .string()
      .optional()
      .describe(
        "Only one part of the screen, by the name the map itself gives (rail, topbar, content, side-panel, chart-toolbar, draw-tools, terminal, chat, settings, dialog)",
      ),
    /** Headings and dialogs as well. */
    all: z.boolean(),
    limit: z.int().min(10).max(300).optional(),
  },
  ui_find: {
    query: z.string().min(1).max(120),
    role: z.enum(ROLES).optional(),
    limit: z.int().min(1).max(10).optional(),
  },
  ui_wait: {
    until: z
      .enum(["click", "appear", "disappear"])
      .optional()
      .describe("Default: click when only a ref is given, appear otherwise"),
    ref: ref.optional(),
    text: z.string().max(120).optional(),
    timeout_s: z.number().min(0.2).max(30).optional(),
  },
  ui_highlight: {
    ref: ref.optional(),
    text: z.string().max(240).optional().describe("The note beside the control"),
    step: stepNumber,
    of: stepNumber,
    clear: z.boolean().optional().describe("Remove the ring and note"),
  },
  ui_scroll: {
    ref: ref.optional(),
    region: z.string().optional(),
    direction: z.enum(["up", "down", "top", "bottom"]).optional(),
  },
  ui_click: { ref },
  ui_set: { ref, value: z.string().max(2000) },
  ui_select: { ref, option: z.string().min(1).max(80).describe("The option's text as shown") },
  ui_key: { key: z.enum(UI_KEYS), ref: ref.optional() },
};

type UiOp = keyof typeof UI_FIELDS;

export type UiRequest = { [Op in UiOp]: { op: Op } & z.output<z.ZodObject<(typeof UI_FIELDS)[Op]>> }[UiOp];

/** What the question about an AI's press has told of the order that it sends at once. */
const AGREED_ORDER = z.object({
  price: z.number(),
  lots: z.number(),
  /** What stood beside it then. */
  beside: z.array(z.unknown()),
});

/** The same, with the words for the question. */
export const ASKED_ORDER = AGREED_ORDER.extend({ words: z.string() });

/** The AI whose click, key or value set off a tool call of the window. */
export const AI_ACTOR = z.object({
  source: z.enum(UI_SOURCES),
  /** Tells two AIs of one source apart. */
  session: z.string().optional(),
  /** What an outside client calls itself. */
  client: z.string().optional(),
  /** The kind of the control, which the user's permissions or the user's answer opened to it. */
  granted: z.string().optional(),
  /** The user was asked for this very action, and said yes. */
  asked: z.boolean().optional(),
  agreed: AGREED_ORDER.optional(),
  /** The number of its action in the window, as the main process gave it. */
  work: z.number().optional(),
});
export type AiActor = z.output<typeof AI_ACTOR>;

/** Where the user is when an answer is made. Refs hold for one generation. */
export interface ScreenPlace {
  screen: string;
  dialog: string | null;
  generation: number;
}

export interface ControlState {
  disabled?: true;
  checked?: boolean;
  selected?: boolean;
  pressed?: boolean;
  expanded?: boolean;
  current?: true;
  /** Never of a control that only the user may use. */
  value?: string;
}

export interface UiElement {
  ref: string;
  role: string;
  name: string;
  state?: ControlState;
  zone?: "deny" | "confirm" | "acts_at_once";
  /** The permission that operating it takes. */
  kind?: string;
  /** What operating it acts on, where its name doesn't say so. */
  about?: string;
  region?: string;
  offscreen?: true;
}

interface WholeMap {
  count: number;
  truncated: boolean;
  scrolled_out_of_view?: number;
  scroll_note?: string;
  regions: string[];
  took_ms: number;
}

export type UiMapAnswer = ScreenPlace & { note: string; elements: UiElement[]; hint?: string } & (
    | WholeMap
    | { query: string; found: number }
  );

export interface UiWaitAnswer extends ScreenPlace {
  /** Running out of time is an answer too. */
  met: boolean;
  until: "click" | "appear" | "disappear";
  waited_ms: number;
  clicked?: string;
  /** What that acted on, where its name doesn't say so. */
  about?: string;
  hint?: string;
}

export type UiHighlightAnswer = ScreenPlace &
  ({ cleared: true } | { shown: true; target: string; zone?: "deny"; zone_note?: string; stays: string; next: string });

export interface UiScrollAnswer extends ScreenPlace {
  /** Negative upwards. */
  scrolled_px: number;
  at_top?: boolean;
  at_bottom?: boolean;
  next: string;
  note?: string;
}

/** All in the window that can be put back, as it stood right before an AI's touch and as that left it. */
export interface UiOwnChanges {
  was: unknown;
  left: unknown;
}

export interface UiActionAnswer extends ScreenPlace {
  /** False when the window held the press back or refused it: nothing was sent or changed by it. */
  done: boolean;
  why_not?: string;
  /** Its reasons, where what it set off was refused. */
  why?: readonly Reason[];
  /** What became of the orders, closes and the like that it set off; of several, "unknown" if one is. */
  fate?: OrderFate;
  /** What the tools answered that these went through. */
  answers?: unknown[];
  /** Where `answers` don't tell all about them. */
  outcome?: string;
  /** For AI Chat, whose conversation tells what becomes of it: the preview whose slip it has opened. */
  slip?: object;
  action: "click" | "set_value" | "select" | "key";
  kind?: string;
  target: string;
  /** What it acted on, where the target's name doesn't say so. */
  about?: string;
  /** One of these two: how the control stands now, or that it has left the page. */
  state?: ControlState;
  gone?: true;
  typed?: true;
  next?: string;
  /** The field's own message about a value that it doesn't take. */
  invalid?: string;
  key?: string;
  to?: "terminal";
  changed: { appeared: number; disappeared: number };
  /** Says that earlier refs no longer hold. */
  refs?: string;
}
