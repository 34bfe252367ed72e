/*
 * Draws the current page on a canvas and lets the user leaf through the pages. useShare decides
 * which page that is; without one, the error or a waiting text takes the canvas's place.
 */
import { useLayoutEffect, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { renderCard } from "../card/render.ts";
import { SHARE_SIZES } from "../card/style.ts";
import type { Share } from "./use-share.ts";

export function SharePreview({ share }: { share: Share }) {
  const { page, made, error, turnTo } = share;
  const { size, theme } = share.choices;
  const canvas = useRef<HTMLCanvasElement>(null);
  // A layout effect draws before the browser paints, so a new canvas isn't seen blank first. The
  // canvas exists only while there is a page, hence the check of both.
  useLayoutEffect(() => {
    if (canvas.current && page) renderCard(canvas.current, page, size, theme);
  }, [page, size, theme]);

  const { width: w, height: h } = SHARE_SIZES[size];
  // `page.n` counts from 1 but turnTo takes an index from 0. On page 2 of 3, back asks for index 0
  // and forward for index 2, which is page 3.
  return (
    <div className="calendar-share-preview">
      <div className="calendar-share-stage">
        {page ? (
          <canvas ref={canvas} role="img" aria-label={t("Gambar yang akan dibagikan, {w} x {h} piksel", { w, h })} />
        ) : error ? (
          <ErrorText>{error}</ErrorText>
        ) : (
          <p className="muted">{t("Menyiapkan gambar…")}</p>
        )}
      </div>
      {page && made && (
        <div className="calendar-share-pager">
          {page.of > 1 && (
            <IconButton small label={t("Gambar sebelumnya")} disabled={page.n === 1} onClick={() => turnTo(page.n - 2)}>
              ‹
            </IconButton>
          )}
          <span aria-live="polite">
            {page.card.kind === "one" || made.count === 1
              ? t("1 gambar")
              : t("Gambar {n} dari {of}, berisi {r} rilis", { n: page.n, of: page.of, r: made.count })}
          </span>
          {page.of > 1 && (
            <IconButton
              small
              label={t("Gambar berikutnya")}
              disabled={page.n === page.of}
              onClick={() => turnTo(page.n)}
            >
              ›
            </IconButton>
          )}
        </div>
      )}
    </div>
  );
}
