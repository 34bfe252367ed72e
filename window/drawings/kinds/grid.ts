import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { across, rectangle } from "./parts/paths.ts";

/** Only asks for the prices of a grid's first and last order; it is never stored. */
export const grid: Kind = {
  name: () => t("Grid order"),
  hint: () =>
    t(
      "Tarik di chart dari harga order pertama ke order terakhir. Di bawah harga menjadi Buy Limit, di atas harga Sell Limit; jenis, jumlah order, dan lot bisa diubah di kartunya.",
    ),
  icon: "M8 5h13M8 9.7h13M8 14.3h13M8 19h13M3.5 5v14",
  reach: "anywhere",
  picture: ({ at: [a, b], geo: { plotW } }) => ({
    paths: [
      { look: "band", d: rectangle(0, Math.min(a.y, b.y), plotW, Math.abs(a.y - b.y)) },
      { look: "line", d: across(0, plotW, a.y) + across(0, plotW, b.y) },
    ],
  }),
};
