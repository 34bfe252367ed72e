/*
 * Renders one row of a case's history, and the row of the role that is at work now. `TeamNoteRow`
 * lets `noteView` turn a stored note into role, tone and texts, then lays out whichever of these
 * parts exist. The wording is thus decided in `noteView`, and the rows here add the mark, the time
 * and the layout.
 */
import type { LiveTeamSession } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import type { TeamPlan } from "../../shared/team.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { dayClockText } from "../base/format.ts";
import { Icon } from "../base/widgets/icons.tsx";
import type { ShownCase } from "./cases.ts";
import { AutomaticTag, TeamRoleIcon } from "./marks.tsx";
import { noteView, type ShownNote } from "./notes.ts";
import { teamRoleName } from "./roles.ts";
import { entryRangeText, numberText, orderTypeSuffix, ruleFigures, targetsText } from "./texts.ts";
import "./note-row.css";

/**
 * `ruleFigures` may add rows of its own between the targets and the risk. The names serve as React
 * keys, so no two rows may share one.
 */
function TeamPlanCard({ plan }: { plan: TeamPlan }) {
  const figures = [
    [t("Arah"), plan.side + orderTypeSuffix(plan)],
    ["Entry", entryRangeText(plan)],
    ["SL", numberText(plan.sl)],
    ["TP", targetsText(plan)],
    ...ruleFigures(plan),
    [t("Risiko"), `${numberText(plan.risk_percent, 2)}%`],
  ];
  return (
    <dl className="team-plan">
      {figures.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * Translates a note's tone into the state of the role's mark. "plain" has none, so the mark keeps
 * its basic look.
 */
const MARKS = { veto: "no", ok: "ok", warn: "warn", plain: undefined } as const;

export function TeamNoteRow({ note, of }: { note: ShownNote; of: ShownCase }) {
  const { currency } = useApp();
  const asShown = useAsShown();
  // Amounts in the texts are given in the currency of the app context.
  const view = noteView(note, of, currency);
  // The opening note has no view and so no row. This return must stay below the hooks, since React
  // needs the same hook calls on every render.
  if (!view) return null;
  // Apart from role and tone, each of these may be absent, and its element is then left out.
  // Points are reduced to distinct ones before rendering, because their text is the key: two equal
  // objections give one item.
  const { role, tone, verdict, text, points, aside, tags = [], split, plan } = view;
  return (
    <article className="team-note" data-note={note.kind} data-tone={tone}>
      <TeamRoleIcon role={role} state={MARKS[tone]} />
      <div className="copyable">
        <header>
          <b>{teamRoleName(role)}</b>
          <time dateTime={note.at}>{dayClockText(note.at)}</time>
          {view.automatic && <AutomaticTag />}
        </header>
        {verdict && (
          <strong className="team-verdict">
            <Icon name={tone === "veto" ? "t-no" : "t-ok"} size={14} />
            {verdict}
          </strong>
        )}
        {text && <p>{asShown(text)}</p>}
        {points && (
          <ul>
            {[...new Set(points)].map((point) => (
              <li key={point}>{asShown(point)}</li>
            ))}
          </ul>
        )}
        {aside && <p className="muted">{asShown(aside)}</p>}
        {(tags.length > 0 || split) && (
          <div className="team-tags">
            {tags.map((tag) => (
              <span key={tag}>{tag}</span>
            ))}
            {split && <span data-tt-split-tag>{split}</span>}
          </div>
        )}
        {plan && <TeamPlanCard plan={plan} />}
      </div>
    </article>
  );
}

/** The role whose session is open, and whose note comes next. */
export const WorkingRow = ({ session: { role, model } }: { session: LiveTeamSession }) => (
  <article className="team-note">
    <TeamRoleIcon role={role} state="now" />
    <header>
      <b>{teamRoleName(role)}</b>
      <span className="muted">{model}</span>
      <span className="team-dots" role="img" aria-label={t("Sedang bekerja")}>
        <i />
        <i />
        <i />
      </span>
    </header>
  </article>
);
