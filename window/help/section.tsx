/*
 * Turns one guide section into markup. The parts a section lacks are skipped, and the others
 * appear in a fixed order, whatever order they were written in.
 */
import { Fragment } from "react";
import type { GuideSection } from "./written.ts";
import "./section.css";

export const sectionElementId = (id: string): string => `help-${id}`;

/**
 * The text is its own key, so a list must not hold the same text twice.
 */
const items = (texts: string[]) => texts.map((text) => <li key={text}>{text}</li>);

/**
 * The first cell of a row becomes its heading and its key, so it must be unique in the table. The
 * other cells are walked by column: with three headings, cells[0] and cells[1] are shown, a
 * further cell is dropped, and a missing one leaves an empty td.
 */
function HelpTable({ head, rows }: NonNullable<GuideSection["table"]>) {
  return (
    <table>
      <thead>
        <tr>
          {head.map((name) => (
            <th key={name} scope="col">
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(([name, ...cells]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            {head.slice(1).map((column, at) => (
              <td key={column}>{cells[at]}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** One section of the guide, the same on the screen and on paper. */
export function HelpSection({ section }: { section: GuideSection }) {
  const { id, title, intro, table, steps, points, qa, note } = section;
  return (
    <section id={sectionElementId(id)} className="help-section copyable" tabIndex={-1}>
      <h2>{title}</h2>
      {intro && <p>{intro}</p>}
      {table && <HelpTable {...table} />}
      {steps && <ol>{items(steps)}</ol>}
      {points && <ul>{items(points)}</ul>}
      {qa && (
        <dl>
          {qa.map(([question, answer]) => (
            <Fragment key={question}>
              <dt>{question}</dt>
              <dd>{answer}</dd>
            </Fragment>
          ))}
        </dl>
      )}
      {note && <p className="help-note">{note}</p>}
    </section>
  );
}
