/*
 * Shows the catalogue's sections as groups of toggle buttons with their counts, and supplies the
 * text for an empty list. The choice is kept by the parent: a press reports a section through
 * `onChoose`, and `current` comes back to mark its button.
 */
import { memo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { categoryLabel, INDICATOR_CATEGORIES, type Section, type Shelf, sectionEntries } from "./entries.ts";

/**
 * Each inner list is one block on screen. Its first section serves as the React key, so no block
 * may be empty or begin like another.
 */
const GROUPS: readonly (readonly Section[])[] = [["pop", "fav", "recent"], INDICATOR_CATEGORIES, ["mine"]];

interface SectionsProps {
  shelf: Shelf;
  /** None during a search. */
  current: Section | undefined;
  onChoose(section: Section): void;
  onNewScript(): void;
}

/** Counts every section's entries, which no key of a search changes. */
export const Sections = memo(function Sections({ shelf, current, onChoose, onNewScript }: SectionsProps) {
  return (
    <nav className="study-sections" aria-label={t("Kategori")}>
      {GROUPS.map((group) => (
        <div key={group[0]}>
          {group.map((section) => (
            <Button key={section} kind="quiet" aria-pressed={section === current} onClick={() => onChoose(section)}>
              {categoryLabel(section)} <small>{sectionEntries(shelf, section).length}</small>
            </Button>
          ))}
        </div>
      ))}
      <Button small onClick={() => onNewScript()}>
        {t("Tulis script baru")}
      </Button>
    </nav>
  );
});

/** What stands in a list that has nothing. */
export function emptyText(section: Section, query: string): string {
  // A query comes before the section, so a search without finds gets the same answer wherever it
  // began.
  if (query)
    return t('Tidak ada indikator bernama "{q}". Coba singkatan lain, atau tulis sendiri di Script saya.', {
      q: query,
    });
  if (section === "fav")
    return t("Belum ada favorit. Klik bintang di depan nama indikator untuk menyimpannya di sini.");
  if (section === "recent") return t("Indikator yang Anda pasang muncul di sini.");
  // Reached by any section without a branch above.
  return t("Belum ada script. Tulis indikator sendiri dalam JavaScript, atau minta AI Chat menuliskannya.");
}
