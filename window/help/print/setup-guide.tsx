/*
 * Makes a shorter guide for setting up, out of the sections of the full one. A fixed list of ids
 * chooses the sections and their order, and a few of them get a picture after their text.
 * GuidePaper then lays it all out.
 */
import type { ReactNode } from "react";
import { getLang, type Phrase, t } from "../../../shared/i18n/t.ts";
import { formatNumber, formatSigned } from "../../base/format.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Mt5OptionsPicture } from "../../connection/mt5-options-picture.tsx";
import { SlipRows } from "../../slip/rows.tsx";
import { helpGuide } from "../guide.ts";
import { GuidePaper } from "./paper.tsx";
import "../../slip/slip.css";

/**
 * Keyed by the language codes, so getLang can pick the screenshot directly.
 */
const MARKET_PICTURES = {
  id: new URL("../../../docs/window-id.png", import.meta.url).href,
  en: new URL("../../../docs/window.png", import.meta.url).href,
};

/** From the installation to a first order, in the order in which it is done. */
const WAY = ["mulai", "pasang-windows", "pasang-mac", "pasang-ea", "mode", "risiko", "slip", "ai", "keamanan"];

/**
 * Takes the caption as a source phrase and translates it here, so callers pass it untranslated.
 */
function Picture({ caption, children }: { caption: Phrase; children: ReactNode }) {
  return (
    <figure>
      {children}
      <figcaption>{t(caption)}</figcaption>
    </figure>
  );
}

/**
 * A made-up slip with fixed figures that agree with each other: the stop is 10 below the entry and
 * loses 10 USD, the take profit 20 above it and gains 20. Being inert, its buttons can't be
 * pressed or focused.
 */
function SlipPicture() {
  const price = (value: number) => formatNumber(value, 2);
  return (
    <div className="guide-slip slip-dry" inert>
      <div className="slip-head">
        <h2>{t("Order baru")}</h2>
        <span className="slip-stamp">{t("Simulasi")}</span>
      </div>
      <div className="slip-body">
        <p className="slip-order">BUY MARKET {price(0.01)} XAUUSD</p>
        <SlipRows
          rows={[
            { term: t("Harga masuk"), value: price(2350) },
            { term: t("Stop loss"), value: price(2340) },
            { term: t("Take profit"), value: price(2370) },
            { term: t("Rugi jika kena SL"), value: `${formatSigned(-10)} USD`, tone: "down" },
            { term: t("Untung jika kena TP"), value: `${formatSigned(20)} USD`, tone: "up" },
          ]}
        />
      </div>
      <div className="slip-foot">
        <div className="slip-answers">
          <Button>{t("Batal")}</Button>
          <Button kind="main" className="slip-send">
            {t("Validasi order")}
          </Button>
        </div>
      </div>
    </div>
  );
}

/** What a newcomer needs of the guide, with pictures. The help screen's PDF is a print of this. */
export function SetupGuide({ version }: { version: string }) {
  const { help } = helpGuide();
  // Each key has to be an id that is also in WAY, or its picture never appears.
  const pictures = {
    mulai: (
      <Picture caption="Layar Pasar: menu di kiri, akun dan mode di atas, chart di tengah.">
        <img src={MARKET_PICTURES[getLang()]} alt="" />
      </Picture>
    ),
    "pasang-ea": (
      <Picture caption="Langkah 3 di MT5: tab Experts, kedua centang, 127.0.0.1 di daftar, lalu OK.">
        <Mt5OptionsPicture />
      </Picture>
    ),
    slip: (
      <Picture caption="Contoh slip di mode simulasi. Baca ruginya sebelum menekan tombol.">
        <SlipPicture />
      </Picture>
    ),
  };
  // Going through WAY rather than the guide gives the order of the steps. An id that the guide
  // doesn't have adds nothing and raises no error.
  const sections = WAY.flatMap((id) => help.filter((section) => section.id === id));
  return <GuidePaper title={t("Panduan setup Zuvara")} version={version} sections={sections} pictures={pictures} />;
}
