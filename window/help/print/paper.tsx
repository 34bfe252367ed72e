/*
 * Lays out sections of the guide for print: a cover with title, version and date, then the
 * contents, then the sections themselves. Contents and body run over the same array, so they can't
 * differ in order.
 */
import { Fragment, type ReactNode } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { formatDate } from "../../base/format.ts";
import { BrandMark } from "../../base/widgets/brand-mark.tsx";
import { HelpSection } from "../section.tsx";
import type { GuideSection } from "../written.ts";
import "./paper.css";

interface GuidePaperProps {
  title: string;
  version: string;
  /**
   * Ids must be unique here, as they serve as React keys and to look up pictures. A picture whose
   * id isn't among these sections isn't shown.
   */
  sections: readonly GuideSection[];
  /** By the id of the section that each follows. */
  pictures?: Record<string, ReactNode>;
}

/** Sections of the guide as a document of their own, with a cover and contents. */
export function GuidePaper({ title, version, sections, pictures }: GuidePaperProps) {
  // The day of printing, not that of the guide's text.
  const date = formatDate(Date.now());
  return (
    <main className="guide-paper copyable">
      <header>
        <BrandMark size={72} />
        <h1>{title}</h1>
        <p className="muted">{t("Untuk peserta kelas. Versi aplikasi {version}, {date}.", { version, date })}</p>
      </header>
      <nav aria-labelledby="guide-contents">
        <h2 id="guide-contents">{t("Isi")}</h2>
        <ol>
          {sections.map(({ id, title }) => (
            <li key={id}>{title}</li>
          ))}
        </ol>
      </nav>
      {sections.map((section) => (
        <Fragment key={section.id}>
          <HelpSection section={section} />
          {pictures?.[section.id]}
        </Fragment>
      ))}
    </main>
  );
}
