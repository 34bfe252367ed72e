import { type PriceDrag, PriceHand } from "../../base/chart/lines/price-hand.ts";
import { store } from "../../base/state/store.ts";
import type { TradeLine } from "./trade-line.ts";

/** The open list: of a group by its id, or of entries close together by the first one's. */
interface OpenList {
  id: string;
  anchor: Element;
}

export interface HandState {
  hovered?: string;
  /** The line whose row keeps its buttons. */
  selected?: string;
  /** The trade that was taken out of its group. */
  picked?: string;
  list?: OpenList;
  drag?: PriceDrag;
}

/** A line, or a handle for a level that a trade doesn't have yet. */
export const findLine = (lines: readonly TradeLine[], id: string): TradeLine | undefined =>
  lines.find((line) => line.id === id) ?? lines.flatMap(({ add = [] }) => add).find((handle) => handle.id === id);

/** What the pointer and the keys are doing to a chart's trades. */
export class TradeHand {
  readonly state = store<HandState>({});
  readonly price = new PriceHand({
    get: () => this.state.get().drag,
    set: (drag) => this.state.patch({ drag }),
  });

  hover(owner: string | undefined): void {
    const { drag, hovered } = this.state.get();
    if (owner !== hovered && !(owner && drag)) this.state.patch({ hovered: owner });
  }

  select(owner: string | undefined): void {
    this.state.patch({ selected: owner, list: undefined });
  }

  /** Also chooses it: outside its group it may stand among others, of which nothing can be done to one unchosen. */
  pick(owner: string | undefined): void {
    this.state.patch({ picked: owner, selected: owner, list: undefined });
  }

  toggleList(list: OpenList): void {
    this.state.patch({ list: this.state.get().list?.id === list.id ? undefined : list });
  }
}
