/*
 * Shows the help guide as a contents list, a search field and the sections that match. The typed
 * query drives the page: each render filters the guide by it, and the contents list keeps the
 * sections that fell out but marks them as disabled. A contents link reaches its section through
 * the element id that the section gives itself. The setup guide row stands apart and holds only
 * its own error.
 */
import { type MouseEvent, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { windowApi } from "../base/api.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { helpGuide } from "./guide.ts";
import { matchingSections } from "./search.ts";
import { HelpSection, sectionElementId } from "./section.tsx";
import type { GuideSection } from "./written.ts";
import "./screen.css";

function ContentsEntry({ section: { id, title }, matches }: { section: GuideSection; matches: boolean }) {
  const show = (event: MouseEvent) => {
    // The link itself would change the hash, which is the window's route.
    event.preventDefault();
    // A section that the search has filtered out has no element, so this is null and the click
    // does nothing.
    const element = document.getElementById(sectionElementId(id));
    element?.scrollIntoView({ block: "start" });
    // Moves the keyboard's place to the section, which can take focus because of its tabIndex of
    // -1. Without preventScroll the browser might scroll again and spoil the position just set.
    element?.focus({ preventScroll: true });
  };
  return (
    <li>
      <a href={`#${sectionElementId(id)}`} aria-disabled={!matches || undefined} draggable={false} onClick={show}>
        {title}
      </a>
    </li>
  );
}

function SetupGuideRow() {
  const [error, setError] = useState<string>();
  const open = async () => {
    // A rejected call becomes a failed answer, so both kinds of failure end in the same message,
    // and a later success clears it.
    const answer = await windowApi.openSetupGuide().catch(failed);
    setError(answer.ok ? undefined : answer.error);
  };
  return (
    <div className="help-pdf">
      <Button onClick={() => void open()}>{t("Buka panduan setup bergambar (PDF)")}</Button>
      <p className="muted">{t("Langkah demi langkah dari pasang aplikasi sampai order pertama, dengan gambar.")}</p>
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}

/** The guide, beside its contents and a search. */
export function HelpScreen() {
  const { title, help } = helpGuide();
  const [query, setQuery] = useState("");
  // The search scrolls this element's parent, so a wrapper put between the two would stop the
  // return to the top.
  const root = useRef<HTMLDivElement>(null);
  // Holds the same objects as help, so includes can compare them by identity below. A blank query
  // keeps them all.
  const shown = matchingSections(help, query);
  const search = (typed: string) => {
    setQuery(typed);
    // What is found begins at the top, however far the reader had come.
    root.current?.parentElement?.scrollTo({ top: 0 });
  };
  return (
    <Page ref={root} className="help">
      <PageHead title={title} />
      <nav className="help-contents" aria-label={t("Daftar isi panduan")}>
        <Field label={t("Cari di panduan")}>
          {(control) => (
            <input
              {...control}
              type="search"
              autoComplete="off"
              spellCheck={false}
              placeholder={t("mis. token, port, LIVE")}
              value={query}
              onChange={({ target }) => search(target.value)}
            />
          )}
        </Field>
        <ul>
          {help.map((section) => (
            <ContentsEntry key={section.id} section={section} matches={shown.includes(section)} />
          ))}
        </ul>
      </nav>
      <article className="help-body">
        <SetupGuideRow />
        {shown.map((section) => (
          <HelpSection key={section.id} section={section} />
        ))}
        {shown.length === 0 && (
          <p className="help-nothing muted" role="status">
            {t("Tidak ada bagian yang cocok dengan “{q}”.", { q: query })}
          </p>
        )}
      </article>
    </Page>
  );
}
