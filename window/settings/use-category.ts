import { createElement, type ReactNode, useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { PinView } from "../../shared/pin.ts";
import { currentPinState, requirePin, usePinState } from "../pin/state.ts";
import { PauseAis } from "../slip/pause-ais.tsx";
import { BackToSimulation } from "./back-to-simulation.tsx";
import { type CategoryId, categoryFromHash, isPinClosed, isPinGuarded, placeFromHash } from "./categories.ts";
import { lastCategory } from "./last-category.ts";

/** Names only the open category, and no place in it: a link to what the hash already names would do nothing. */
function nameInHash(id: CategoryId): void {
  if (categoryFromHash(location.hash)) history.replaceState(null, "", `#/pengaturan/${id}`);
}

/** A place inside a category that a link leads to; a new record for every time that it is followed. */
export interface Wanted {
  category: CategoryId;
  place: string;
}

function wantedByHash(): Wanted | undefined {
  const [category, place] = [categoryFromHash(location.hash), placeFromHash(location.hash)];
  return category && place ? { category, place } : undefined;
}

/** What makes safer and stands on a guarded page must not wait for the PIN. */
const WITHOUT_PIN: Partial<Record<CategoryId, ReactNode>> = {
  ai: createElement(PauseAis),
  order: createElement(BackToSimulation),
};

interface OpenCategory {
  /** None for as long as it isn't known whether a PIN guards it. */
  current: CategoryId | undefined;
  wanted: Wanted | undefined;
  /** Asks for the PIN first where one is needed. */
  open(id: CategoryId, wanted?: Wanted): Promise<void>;
}

type Gate = "unknown" | "open" | "locked";
const gateOf = (pin: PinView | undefined): Gate => (pin ? (pin.locked ? "locked" : "open") : "unknown");

export function useCategory(onOpened: () => void): OpenCategory {
  const pin = usePinState();
  const [current, setCurrent] = useState<CategoryId>(() => categoryFromHash(location.hash) ?? lastCategory.get());
  const [arrival] = useState(wantedByHash);
  const [wanted, setWanted] = useState<Wanted>();
  const gate = gateOf(pin);
  const [seen, setSeen] = useState<Gate>("unknown");
  if (seen !== gate) {
    setSeen(gate);
    const leaves = gate === "locked" ? isPinGuarded(current, pin) : seen === "unknown" && isPinClosed(current, pin);
    if (leaves) setCurrent("tampil");
  }

  const open = async (id: CategoryId, place?: Wanted) => {
    const reason =
      id === "aman"
        ? t("Masukkan PIN untuk membuka pengaturan Keamanan.")
        : t("Masukkan PIN untuk membuka bagian ini.");
    const free = WITHOUT_PIN[id];
    if (isPinGuarded(id, currentPinState()) && !(await requirePin(reason, false, free))) return nameInHash(current);
    setCurrent(id);
    setWanted(place);
    nameInHash(id);
    lastCategory.set(id);
    onOpened();
  };
  useEffect(() => nameInHash(current), [current]);
  const latest = useRef(open);
  latest.current = open;
  useEffect(() => {
    const follow = () => {
      const id = categoryFromHash(location.hash);
      if (id) void latest.current(id, wantedByHash());
    };
    addEventListener("hashchange", follow);
    return () => removeEventListener("hashchange", follow);
  }, []);
  // A link to a certain place, such as the emergency stop, asks for the PIN instead of showing another category. One to a
  // guarded category must therefore name a place: without it, the hash is also what the page leaves when it is loaded anew.
  const known = gate !== "unknown";
  useEffect(() => {
    if (known && arrival) void latest.current(arrival.category, arrival);
  }, [known, arrival]);

  return { current: !known && isPinGuarded(current, pin) ? undefined : current, wanted, open };
}
