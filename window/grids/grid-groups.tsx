/*
 * Shows the running grids as cards, from which each is changed or closed as a whole. The grids
 * come in as props, and `list_grids` adds their profit target, the orders still coming and what
 * was dropped; both are joined by `grid_id`. An action on a card only opens a slip with the tool
 * `preview_grid_action`. When that slip is done, the parent is told and the list is fetched again.
 * The typed stops are one shared value that names its grid, so typing in one card replaces what
 * another held.
 */
import type { MouseEvent } from "react";
import { t } from "../../shared/i18n/t.ts";
import { TerminalBlock } from "../account/terminal-block.tsx";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyState } from "../base/widgets/empty-state.tsx";
import { closedOfGrid } from "../slip/grid-closed.ts";
import { useSlip } from "../slip/open-slip.ts";
import { GridSending } from "./grid-sending.tsx";
import type { TypedGridStops } from "./grid-stops-form.tsx";
import type { RunningGrid } from "./running-grid.ts";
import { RunningGridCard } from "./running-grid-card.tsx";
import "./grid-side.css";
import "./grid-groups.css";

/** The grid whose form for stop loss and take profit is open, and what is typed there. */
const unsentStops = new Unsent<{ grid: number; typed: TypedGridStops } | undefined>("grid-levels");

interface GridGroupsProps {
  grids: readonly RunningGrid[];
  /**
   * Asked for each card, since the grids may be of different symbols.
   */
  digitsOf(symbol: string): number;
  nameOf(symbol: string): string;
  currency: string;
  /** The actions are shown. */
  can: boolean;
  onChanged(): void;
  /** Begins a grid on the chart. */
  onNew?(click: MouseEvent): void;
}

/** The grids that run on the account, each to be changed or closed as a whole. */
export function GridGroups({ grids, digitsOf, nameOf, currency, can, onChanged, onNew }: GridGroupsProps) {
  const openSlip = useSlip();
  const { active, connected, hasPrices } = useApp();
  // Goes into the slip's arguments and to `GridSending`, so that both name the account that was
  // active when the card was drawn.
  const account = active?.key;
  // Stands before the early return, as hooks must, and so is called without grids too; its last
  // argument is false then.
  const listedGrids = useTool("list_grids", undefined, 2000, grids.length > 0);
  const [edited, setEdited] = useUnsent(unsentStops, () => undefined);
  // A card is made from the parent's grid and the listed one together, so both have to be renewed.
  const onDone = () => {
    onChanged();
    listedGrids.refresh();
  };

  if (grids.length === 0) {
    return (
      <EmptyState
        title={t("Belum ada grid yang berjalan di akun ini.")}
        action={
          onNew && (
            <Button onClick={onNew} {...AI_DENY}>
              {t("Buat grid di chart")}
            </Button>
          )
        }
      >
        {t(
          "Buat grid dengan tombol Grid di samping Sell/Buy, lalu tarik di chart dari order pertama ke order terakhir. Bisa juga dari layar Order, pilihan Grid.",
        )}
      </EmptyState>
    );
  }
  return (
    <section className="grid-groups" aria-label={t("Grid")} {...AI_DENY}>
      {listedGrids.data?.some(({ basket_profit }) => basket_profit !== null) && <TerminalBlock />}
      {grids.map((grid) => {
        const { grid_id, symbol } = grid;
        const digits = digitsOf(symbol);
        // Undefined until the list has come, or where it lacks this grid; the card then has no
        // target and a `dropped` of 0. A target that is not set yet goes before the one in force:
        // with 25 still to be set and 12 running, the card gets 25.
        const listed = listedGrids.data?.find((one) => one.grid_id === grid_id);
        return (
          <RunningGridCard
            key={grid_id}
            {...{ grid, digits, currency, can }}
            symbolName={nameOf(symbol)}
            target={listed?.target_not_set_yet ?? listed?.basket_profit ?? undefined}
            lacksTarget={listed?.target_not_set_yet !== undefined}
            notWatched={listed?.not_watched}
            watching={hasPrices || !connected}
            blocked={listed?.target_blocked_by !== undefined}
            closed={listed && closedOfGrid(listed, grid.positions)}
            dropped={listed?.dropped ?? 0}
            sending={
              listed?.coming && (
                <GridSending
                  account={account}
                  gridId={grid_id}
                  coming={listed.coming}
                  onStopped={listedGrids.refresh}
                />
              )
            }
            typed={edited?.grid === grid_id ? edited.typed : undefined}
            onType={(typed) => setEdited(typed && { grid: grid_id, typed })}
            onAction={(title, action, stops) =>
              openSlip({
                title,
                tool: "preview_grid_action",
                args: { account, grid_id, action, ...stops },
                digits,
                // An action that brings no stops leaves alone what is typed in an open form, which
                // may be another grid's.
                onDone() {
                  // What was typed is there again for another try.
                  if (stops) setEdited(undefined);
                  // The component's own `onDone` from above: a method in shorthand doesn't bind
                  // its name, so this is no call to itself.
                  onDone();
                },
              })
            }
          />
        );
      })}
      <p className="field-note">
        {t(
          "Tiap order tetap bisa diatur sendiri lewat garisnya di chart. Tombol di atas berlaku untuk seisi grid dan selalu lewat slip.",
        )}
      </p>
    </section>
  );
}
