/*
 * Decides what the study catalogue shows: a shelf of entries, a section and a query become headed
 * groups and one entry to select by default. A query goes to the search, an empty one to the
 * section's own filter. What is found is split into classic, advanced and script entries, which
 * are then grouped in that order. The starred and recent ids live in two stored lists, but listing
 * takes them from the shelf it is given.
 */
import { z } from "zod";
import { SIGNAL_OSCILLATORS } from "../../../core/studies/signal-osc/index.ts";
import { SIGNAL_STOPS } from "../../../core/studies/signal-stops/index.ts";
import { STRUCTURE_STUDIES } from "../../../core/studies/structure/index.ts";
import { VOLUME_STUDIES } from "../../../core/studies/volume/index.ts";
import { ZONE_STUDIES } from "../../../core/studies/zones/index.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { listOf } from "../../base/state/schemas.ts";
import { stored } from "../../base/state/stored.ts";
import { toggled } from "../../base/widgets/toggled.ts";
import type { StudyDefinition } from "../definitions.ts";
import { searchStudies } from "./search.ts";

/**
 * "mine" is left out, so the user's scripts are not split into classic and advanced.
 */
export const INDICATOR_CATEGORIES = ["trend", "momentum", "volatility", "volume", "levels", "structure"] as const;

export type Section = "pop" | "fav" | "recent" | StudyDefinition["category"];

const LABELS: Record<Section, Phrase> = {
  pop: "Populer",
  fav: "Favorit",
  recent: "Baru dipakai",
  trend: "Tren",
  momentum: "Momentum",
  volatility: "Volatilitas",
  volume: "Volume",
  levels: "Level",
  structure: "Struktur pasar",
  mine: "Script saya",
};

export const categoryLabel = (section: Section): string => t(LABELS[section]);

/** In the order in which they were starred. */
export const favouriteStudies = stored("zuv.ind.fav", listOf(z.string()));
/** Newest first. */
export const recentStudies = stored("zuv.ind.recent", listOf(z.string()));

export const toggleFavourite = (type: string) => favouriteStudies.update((types) => toggled(types, type));

/**
 * A study used again moves to the front instead of standing twice, and a ninth one pushes out the
 * oldest.
 */
export const pushRecentStudy = (type: string) =>
  recentStudies.update((types) => [type, ...types.filter((other) => other !== type)].slice(0, 8));

/** What there is to choose from. */
export interface Shelf {
  /** The built-in studies, then the user's scripts. */
  entries: readonly StudyDefinition[];
  fav: readonly string[];
  recent: readonly string[];
}

/** A favourite or recent one that no longer exists is passed over, and stays stored. */
export function sectionEntries(shelf: Shelf, section: Section): StudyDefinition[] {
  const { entries } = shelf;
  if (section === "fav" || section === "recent") {
    // Keeps the order of the stored ids; the Set drops repeated ones, and the empty array drops an
    // id without an entry.
    return [...new Set(shelf[section])].flatMap((type) => entries.find(({ id }) => id === type) ?? []);
  }
  return entries.filter((entry) => (section === "pop" ? entry.popular : entry.category === section));
}

/**
 * A built-in study whose id is not in here counts as classic.
 */
const ADVANCED = new Set(
  [...SIGNAL_OSCILLATORS, ...SIGNAL_STOPS, ...STRUCTURE_STUDIES, ...ZONE_STUDIES, ...VOLUME_STUDIES].map(
    ({ id }) => id,
  ),
);

interface Listing {
  groups: { key: string; heading: string | undefined; entries: StudyDefinition[] }[];
  /** What counts as selected until the user chooses: of a search, the best match. */
  best: StudyDefinition | undefined;
}

/** What the catalogue lists for a section, or for a search, which goes over all sections. */
export function listing(shelf: Shelf, section: Section, query: string): Listing {
  const found = query ? searchStudies(shelf.entries, query) : sectionEntries(shelf, section);
  const scripts = found.filter(({ category }) => category === "mine");
  const advanced = found.filter(({ id }) => ADVANCED.has(id));
  const classic = found.filter(({ id, category }) => category !== "mine" && !ADVANCED.has(id));
  // Under its own section the heading would only repeat the section's name.
  const mine = { key: "mine", heading: section === "mine" && !query ? undefined : t("Script saya"), entries: scripts };

  const inCategory = !query && INDICATOR_CATEGORIES.some((category) => category === section);
  const heading = query
    ? t("{n} hasil", { n: found.length })
    : section === "pop"
      ? t("Yang paling sering dipasang")
      : undefined;
  // Two headings need both kinds to be there. Otherwise one group holds classic before advanced,
  // so the starring order of favourites holds within each kind, not across them.
  const builtin =
    inCategory && classic.length > 0 && advanced.length > 0
      ? [
          { key: "builtin", heading: t("Klasik"), entries: classic },
          { key: "advanced", heading: t("Sinyal dan alat lanjutan"), entries: advanced },
        ]
      : [{ key: "builtin", heading, entries: [...classic, ...advanced] }];
  // With the empty groups gone, the first group's first entry is the first row on the list.
  const groups = [...builtin, mine].filter(({ entries }) => entries.length > 0);
  // The best match need not be the first row: an advanced study that ranks first still stands
  // below the classic ones found.
  return { groups, best: query ? found[0] : groups[0]?.entries[0] };
}
