import { SideLabel } from "../account/figures.tsx";
import { formatNumber } from "../format.ts";
import type { ListedOrder, ListedPosition } from "./position-rules.ts";

/** The first cells of a position's and an order's row: which one it is. */
export function EntryCells({ entry }: { entry: ListedPosition | ListedOrder }) {
  const { symbol, ticket, type, volume } = entry;
  return (
    <>
      <td>
        <b>{symbol}</b>
        <small className="copyable">#{ticket}</small>
      </td>
      <td>
        <SideLabel side={type} />
      </td>
      <td className="num">{formatNumber(volume)}</td>
    </>
  );
}
