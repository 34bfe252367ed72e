/*
 * Lists the team's cases as buttons, those still running above the finished ones. The parent owns
 * the selection: a press only reports the case's id, and `selected` comes back down to mark the
 * row.
 */
import type { TeamBoardCase } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import { dayClockText } from "../base/format.ts";
import { isRunning } from "./cases.ts";
import { TeamRoleIcon } from "./marks.tsx";
import { teamShortStatus } from "./status.ts";
import { useGuardHeld } from "./use-guard-held.ts";

interface Choice {
  selected: number | undefined;
  onSelect(id: number): void;
}

/**
 * Turns the tone of a short status into the state of the role's icon; the two undefined tones
 * leave the icon without a state.
 */
const MARKS = { run: "now", ok: "ok", no: "no", you: undefined, plain: undefined } as const;

function TeamCaseRow({ one, selected, onSelect }: Choice & { one: TeamBoardCase }) {
  const { role, tone, text } = teamShortStatus(one, useGuardHeld());
  return (
    <button
      type="button"
      className="team-row"
      data-tt-row={one.id}
      aria-current={one.id === selected}
      onClick={() => onSelect(one.id)}
    >
      <span>
        <b>{stripSymbolSuffix(one.symbol)}</b>{" "}
        <small className="team-small">
          #{one.id} <time dateTime={one.created_at}>{dayClockText(one.created_at)}</time>
        </small>
      </span>
      <span data-tone={tone}>
        <TeamRoleIcon role={role} state={MARKS[tone]} />
        {text}
      </span>
    </button>
  );
}

export function CaseList({ cases, ...choice }: Choice & { cases: readonly TeamBoardCase[] }) {
  // Returns a heading and its rows as one flat array, or an empty array so that no heading stands
  // without rows. Both groups end up among the same siblings, so headings and rows need keys that
  // differ.
  const group = (name: string, rows: readonly TeamBoardCase[]) =>
    rows.length > 0
      ? [<h2 key={name}>{name}</h2>, ...rows.map((one) => <TeamCaseRow key={one.id} one={one} {...choice} />)]
      : [];
  // Everything but "done" counts as running, so a case under review still stands in the upper
  // group. Both filters keep the order of `cases`.
  const earlier = cases.filter((one) => !isRunning(one));
  // One list, so that a row keeps the keyboard's focus when its case ends.
  return (
    <nav className="team-list" aria-label={t("Daftar peluang")}>
      {[...group(t("Berjalan"), cases.filter(isRunning)), ...group(t("Sebelumnya"), earlier)]}
    </nav>
  );
}
