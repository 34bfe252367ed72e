import { NEVER_ASKING_TOOLS, TOOL_KIND } from "../../core/tools/rights.ts";
import { recordOf } from "../../shared/is-record.ts";
import {
  type UiControl,
  type UiPermissionKind,
  type UiPermissions,
  type UiSource,
  uiSourceOf,
} from "../../shared/settings.ts";
import { KIND_WORDS, neverText } from "../../shared/ui-kinds.ts";
import { ACTING, CHART_OPS, CHART_READS } from "./window-ops.ts";

/** A session of operating the window ends this long after its last step. */
const SESSION_MS = 30_000;
const MINUTE_MS = 60_000;
/** How long after a scheduled prompt the terminal's AI counts as working for it. */
const SCHEDULED_MS = 600_000;

const RANK: Record<UiControl, number> = { off: 0, view: 1, guide: 2, act: 3 };
/** As the settings screen calls them. */
const MODE_NAME: Record<UiControl, string> = {
  off: "Mati",
  view: "Lihat saja",
  guide: "Tunjukkan",
  act: "Kerjakan",
};
const MODE_LEAVES: Record<UiControl, string> = {
  off: "Nothing about the app window is available to you.",
  view: "You may read the screen and describe it, not point or act.",
  guide: "You may read the screen and point at controls (highlight_ui, open_screen), not change anything.",
  act: "",
};
const SOURCE_NAME: Record<UiSource, string> = {
  terminal: "the AI in the Terminal",
  chat: "AI Chat",
  mcp: "outside apps (Claude Desktop, Claude Code)",
};

type Need = Exclude<UiControl, "off">;

function table<Value extends string>(lists: Partial<Record<Value, readonly string[]>>): ReadonlyMap<string, Value> {
  const rows = Object.entries(lists) as [Value, readonly string[]][];
  return new Map(rows.flatMap(([value, names]) => names.map((name) => [name, value] as const)));
}

/** The least mode that each operation of the window takes. One that is missing here is open to every caller. */
const NEEDS = table<Need>({
  view: ["ui_state", "screenshot", "ui_tree", "ui_find", "ui_wait", ...CHART_READS],
  guide: ["ui_highlight", "ui_scroll", "open_screen", "export_pdf"],
  act: [...ACTING, ...CHART_OPS, "settings_set", "workspace_save"],
});

interface PolicyHooks {
  /** The PIN lock holds the window. */
  locked: () => boolean;
  mode: (source: UiSource) => UiControl;
  /** The AI pause holds. */
  paused: () => boolean;
  perms: () => UiPermissions;
  /** When the terminal's AI was last given a scheduled prompt; 0 for never. */
  scheduledAt: () => number;
  now: () => number;
}

interface Verdict {
  /** The user must allow this kind first. */
  ask?: UiPermissionKind;
  /** The first change of a new session. */
  fresh?: true;
}

/** The words of a refusal by a limit of steps, by which the window offers to go on. */
export const CONTROL_STOPPED = "control stopped";

/**
 * Decides what the AI callers whom the user sets limits for may do in the window and with the user's data. Refusals are
 * exceptions, in words that tell the AI what to do instead.
 */
export class UiPolicy {
  readonly #hooks: PolicyHooks;
  #session: { source: UiSource; at: number; steps: number } | undefined;
  /** The changes of the last minute, of all callers together. */
  #steps: number[] = [];
  /** The scheduled prompt whose work the user allowed. */
  #allowedRun = 0;

  constructor(hooks: PolicyHooks) {
    this.#hooks = hooks;
  }

  /** None for the user, the program itself, the AI team and the watches: nothing here holds those back. */
  sourceOf(source: string | undefined): UiSource | undefined {
    return uiSourceOf(source);
  }

  /** Asked before an operation of the window. A step counts from here on, whatever becomes of it. */
  check(op: string, caller: string | undefined, request: Record<string, unknown> = {}): Verdict {
    const source = this.sourceOf(caller);
    const need = NEEDS.get(op);
    if (!source || !need) return {};
    if (this.#hooks.locked()) {
      throw new Error(
        "ZUV is locked with a PIN: the app window cannot be read or operated by an AI until the user unlocks it. Orders, the EA, Pantau and alerts keep running; use the tools made for a job (get_positions, preview_order, …) or ask the user to unlock ZUV.",
      );
    }
    this.#checkMode(source, need);
    if (need === "view") return {};
    if (need === "act" && this.#hooks.paused()) {
      throw new Error(
        "trading and app control by AI are paused (the emergency switch in Settings > AI). You may still read the screen and point; only the user lifts the pause.",
      );
    }

    const now = this.#hooks.now();
    const live = this.#session && now - this.#session.at < SESSION_MS ? this.#session : undefined;
    if (live && live.source !== source) {
      throw new Error(
        `another AI (${SOURCE_NAME[live.source]}) is operating the app right now; try again when it has finished`,
      );
    }
    const steps = live?.steps ?? 0;
    if (need === "guide") {
      this.#session = { source, at: now, steps };
      return {};
    }

    const perms = this.#hooks.perms();
    this.#steps = this.#steps.filter((at) => now - at < MINUTE_MS);
    if (perms.stepsPerMinute > 0 && this.#steps.length >= perms.stepsPerMinute) {
      this.end();
      throw new Error(
        `${perms.stepsPerMinute} actions in the last minute (the user's limit in Settings > AI): ${CONTROL_STOPPED}. The user can press "Lanjutkan" in the app's bar, or wait a minute; otherwise tell them what is left to do.`,
      );
    }
    const scheduled = this.scheduledNow(source, now) && this.#hooks.scheduledAt() !== this.#allowedRun;
    // One question a step: the one about the run comes first.
    const kinds = [...(scheduled ? (["scheduled"] as const) : []), ...kindsOf(op, request.patch)];
    const verdict: Verdict = kinds.map((kind) => this.#permission(kind, perms)).find(({ ask }) => ask) ?? {};
    if (perms.stepsPerSession > 0 && steps >= perms.stepsPerSession) {
      throw new Error(
        `${perms.stepsPerSession} actions in this session (the user's limit in Settings > AI): ${CONTROL_STOPPED}. The user can press "Lanjutkan" in the app's bar; otherwise tell them what is left to do.`,
      );
    }
    this.#steps.push(now);
    this.#session = { source, at: now, steps: steps + 1 };
    return steps === 0 ? { ...verdict, fresh: true } : verdict;
  }

  /** Asked before a tool call. Data tools work in every mode, and also while the window is locked. */
  tool(name: string, caller: string | undefined): Pick<Verdict, "ask"> {
    const verdict = this.sourceOf(caller) ? this.#permission(TOOL_KIND.get(name), this.#hooks.perms()) : {};
    return NEVER_ASKING_TOOLS.has(name) ? {} : verdict;
  }

  allows(kind: UiPermissionKind): boolean {
    return this.#hooks.perms()[kind] === "auto";
  }

  never(kind: UiPermissionKind): string {
    return neverText(KIND_WORDS[kind]);
  }

  /** The user let the present scheduled run operate the window. */
  scheduledAllowed(): void {
    this.#allowedRun = this.#hooks.scheduledAt();
  }

  scheduledNow(source: UiSource, now: number): boolean {
    const at = this.#hooks.scheduledAt();
    return source === "terminal" && at > 0 && now - at < SCHEDULED_MS;
  }

  /** The user lets the AI go on after a limit. The session stays the same one, so its undo reaches as far back. */
  resume(): void {
    this.#steps = [];
    if (this.#session) this.#session.steps = 1;
  }

  end(): void {
    this.#session = undefined;
  }

  #checkMode(source: UiSource, need: Need): void {
    const mode = this.#hooks.mode(source);
    if (RANK[mode] >= RANK[need]) return;
    throw new Error(
      `app control by AI is set to "${MODE_NAME[mode]}" for ${SOURCE_NAME[source]} (Settings > AI > Kendali aplikasi oleh AI); this needs "${MODE_NAME[need]}". ${MODE_LEAVES[mode]} Tell the user what to do themselves, or that they can change the setting.`,
    );
  }

  #permission(kind: UiPermissionKind | undefined, perms: UiPermissions): Pick<Verdict, "ask"> {
    if (!kind || perms[kind] === "auto") return {};
    if (perms[kind] === "never") throw new Error(this.never(kind));
    return { ask: kind };
  }
}

function kindsOf(op: string, patch: unknown): UiPermissionKind[] {
  // For clicks and keys the window itself knows the kind, by the control.
  if (ACTING.has(op)) return [];
  if (op !== "settings_set") return ["chart"];
  const { language, ...looks } = recordOf(patch);
  if (!language) return ["look"];
  // The first is asked about: a new language nobody overlooks, but notices that no longer come.
  return Object.values(looks).some((value) => value !== undefined && value !== null)
    ? ["look", "language"]
    : ["language"];
}
