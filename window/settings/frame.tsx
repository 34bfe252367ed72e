/*
 * Shows the settings page: a search field, a list of categories, and one box of sections per
 * category. `useSettingsDesk` supplies the settings view and the save functions. `SettingsScreen`
 * adds the wanted place and hands it all to the sections through `SettingsContext`. Every category
 * box stays mounted, and only its `hidden` flag follows the search, the chosen category and the
 * state of the PIN. A save that fails puts its error above the boxes, where it stays until a later
 * save succeeds or `forgetError` clears it.
 */
import { Fragment, useEffect, useMemo, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { EditableSettings } from "../../shared/settings.ts";
import { windowApi } from "../base/api.ts";
import { emit } from "../base/state/events.ts";
import { readSettings, saveSettings, settings } from "../base/state/settings.ts";
import { AI_ALLOW, AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import {
  type CategoryId,
  isPinClosed,
  isPinGuarded,
  SETTINGS_CATEGORIES,
  type SettingsCategory,
} from "./categories.ts";
import { Contents } from "./contents.tsx";
import { Drawing } from "./drawing.tsx";
import { scrollArea, useWantedPlace } from "./places.ts";
import { SECTIONS } from "./sections.tsx";
import { useCategory } from "./use-category.ts";
import { usePagePin } from "./use-page-pin.ts";
import { useSearch } from "./use-search.ts";
import { SettingsContext, type SettingsDesk } from "./use-settings.ts";
import "./frame.css";

/**
 * The order of the keys in `SETTINGS_CATEGORIES` is the order of the buttons and of the boxes.
 */
const CATEGORIES = Object.keys(SETTINGS_CATEGORIES) as CategoryId[];

const toTop = () => scrollArea()?.scrollTo(0, 0);

/**
 * Leaves out `wanted`, because that comes from `useCategory`, which in turn needs `forgetError`
 * from here. `SettingsScreen` joins the two afterwards.
 */
function useSettingsDesk(): { desk: Omit<SettingsDesk, "wanted">; error: string | undefined; forgetError(): void } {
  const view = settings.use();
  const [error, setError] = useState<string>();
  const [limitSaves, setLimitSaves] = useState(0);
  // Reads once on mount. A failed read lands in the same `error` as a failed save, so either one
  // replaces the other.
  useEffect(() => {
    void readSettings().then((answer) => answer.ok || setError(answer.error));
  }, []);
  // Keeps the same object between renders until `view` or `limitSaves` changes, so typing in the
  // search field doesn't render every reader of the context again. The functions inside use only
  // state setters and imports, so they need no entry in the dependencies.
  const desk = useMemo(
    () => ({
      view,
      // Resolves to whether the save succeeded, so a section can react to it. The error text
      // itself is shown by the page.
      save: async (patch: Partial<EditableSettings>) => {
        const answer = await saveSettings(patch);
        setError(answer.ok ? undefined : answer.error);
        return answer.ok;
      },
      limitSaves,
      // Raising the count gives readers of the context a new value to notice, even if the saved
      // limits equal the old ones. The event tells listeners that don't read this context.
      limitsSaved: () => {
        setLimitSaves((count) => count + 1);
        emit("zuv:limits-saved");
      },
    }),
    [view, limitSaves],
  );
  // While there are no settings at all, what keeps them away concerns every section.
  return { desk, error, forgetError: () => view && setError(undefined) };
}

export function SettingsScreen() {
  const { desk, error, forgetError } = useSettingsDesk();
  const [text, setText] = useState("");
  const pin = usePagePin();
  // The search text has to go when a category opens: while there is a query, `shown` follows the
  // matches and the opened category could stay hidden.
  const { current, wanted, open } = useCategory(() => {
    setText("");
    forgetError();
    toTop();
  });
  const boxes = useRef<HTMLDivElement>(null);
  // Spaces alone make an empty query, which counts as no search. The field keeps the text as
  // typed.
  const query = text.trim().toLowerCase();
  const matches = useSearch(boxes, query);
  useWantedPlace(boxes, wanted);
  // Categories that the PIN has closed are left out here, so neither their boxes nor their share
  // of the count appear in the results.
  const found = CATEGORIES.filter((id) => matches[id] && !isPinClosed(id, pin));
  // Set only outside a search, and only if the current category is closed. Its box is then hidden
  // and `ClosedCategory` takes its place.
  const closed = !query && current !== undefined && isPinClosed(current, pin) ? current : undefined;
  const given = useMemo<SettingsDesk>(() => ({ ...desk, wanted }), [desk, wanted]);
  // Without a query this holds at most one id, and none while nothing is current or the current
  // category is closed.
  const shown = query ? found : CATEGORIES.filter((id) => id === current && id !== closed);

  return (
    <SettingsContext value={given}>
      <Page className="settings">
        <PageHead title={t("Pengaturan")} className="settings-head" data-ai-region="settings-nav" {...AI_ALLOW}>
          <input
            type="search"
            placeholder={t("Cari pengaturan, mis. lot, tema, token")}
            aria-label={t("Cari pengaturan")}
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
        </PageHead>
        <nav className="settings-nav" aria-label={t("Kategori pengaturan")} data-ai-region="settings-nav" {...AI_ALLOW}>
          {CATEGORIES.map((id) => (
            <Fragment key={id}>
              <CategoryButton
                id={id}
                current={!query && id === current}
                guarded={pin !== undefined && isPinGuarded(id, pin)}
                onOpen={() => void open(id)}
              />
              {!query && id === current && id !== closed && <Contents boxes={boxes} category={id} />}
            </Fragment>
          ))}
        </nav>
        <div className="settings-main" data-ai-region="settings">
          {query && <SearchHead text={text.trim()} count={found.reduce((sum, id) => sum + (matches[id] ?? 0), 0)} />}
          {error && <ErrorText>{error}</ErrorText>}
          {desk.view?.restartPending && (
            <div className="settings-restart" role="status" {...AI_DENY}>
              <p>{t("Perubahan tersimpan. Mulai ulang aplikasi untuk menerapkannya.")}</p>
              <Button onClick={() => void windowApi.relaunch()}>{t("Mulai ulang sekarang")}</Button>
            </div>
          )}
          {closed && <ClosedCategory id={closed} onOpen={() => void open(closed)} />}
          <div ref={boxes}>
            {CATEGORIES.map((id) => (
              <CategoryBox key={id} id={id} hidden={!shown.includes(id)} />
            ))}
          </div>
        </div>
      </Page>
    </SettingsContext>
  );
}

/**
 * `count` adds up the matches of the found categories: 2 in one and 3 in another read as 5. `text`
 * is trimmed but keeps its capitals, unlike the query.
 */
function SearchHead({ text, count }: { text: string; count: number }) {
  return (
    <div role="status">
      <h2>
        {count === 0 ? t("Tidak ada pengaturan yang cocok") : t('{n} bagian cocok dengan "{q}"', { n: count, q: text })}
      </h2>
      <p className="muted">
        {count === 0 ? t('Coba kata lain, misalnya "lot" atau "tema".') : t("Dicari di semua kategori.")}
      </p>
    </div>
  );
}

/** Stays on the page when it isn't shown: its sections keep their state, and the search finds their text. */
function CategoryBox({ id, hidden }: { id: CategoryId; hidden: boolean }) {
  const { name, about, ai }: SettingsCategory = SETTINGS_CATEGORIES[id];
  return (
    <section className="settings-box" hidden={hidden}>
      <header>
        <h2>{name()}</h2>
        <p className="muted">{t(about)}</p>
      </header>
      <div className="settings-blocks" data-set-cat={id} {...ai}>
        {SECTIONS[id]}
      </div>
    </section>
  );
}

/** Stands in the place of a category that the PIN has closed while it was shown. */
function ClosedCategory({ id, onOpen }: { id: CategoryId; onOpen(): void }) {
  // The real box is still mounted but hidden, which is why the text can promise that typed input
  // is kept. Unmounting it here would break that promise.
  return (
    <section className="settings-box" {...AI_DENY}>
      <header>
        <h2>{SETTINGS_CATEGORIES[id].name()}</h2>
        <p role="status">
          {t("PIN terakhir dimasukkan lebih dari 10 menit yang lalu. Yang sudah Anda ketik di sini masih ada.")}
        </p>
      </header>
      <div>
        <Button kind="main" onClick={onOpen}>
          {t("Masukkan PIN")}
        </Button>
      </div>
    </section>
  );
}

interface CategoryButtonProps {
  id: CategoryId;
  current: boolean;
  guarded: boolean;
  onOpen(): void;
}

/**
 * `guarded` adds a small drawing, borrowed from the `aman` category. A false `current` becomes
 * `undefined`, so that the attribute is left out instead of being written as "false".
 */
function CategoryButton({ id, current, guarded, onOpen }: CategoryButtonProps) {
  const { name, sub, icon } = SETTINGS_CATEGORIES[id];
  return (
    <button type="button" aria-current={current || undefined} onClick={onOpen}>
      <Drawing path={icon} />
      <span>
        <b>{name()}</b>
        <small>{t(sub)}</small>
      </span>
      {guarded && <Drawing path={SETTINGS_CATEGORIES.aman.icon} size={14} />}
    </button>
  );
}
