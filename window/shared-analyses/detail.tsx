/*
 * Shows one shared analysis in a dialog, with buttons to copy its link, open it in the browser,
 * and delete or report it. AnalysisDetail asks the service for the post by account and id and
 * shows the list's copy until then. Post lays it out and passes it on to Picture and, if it has
 * levels, to Levels, which adds the outcome worked out in this app. Copying, reporting and a
 * failed deletion all tell their result in the same status line.
 */
import { Fragment, useCallback, useState } from "react";
import type { SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { formatNumber, localMoment } from "../base/format.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { levelsOf } from "./outcome.ts";
import { OutcomeBadge, PostAuthor, PostMarket, StatusLine, useAnalysisPicture } from "./parts.tsx";
import { copyLink, dataOf, errorOf, type Said, saidOf, useAnswer } from "./service.ts";
import { levelDigits, ratioText, timeAgo } from "./texts.ts";
import { useAnalysisOutcome } from "./use-outcome.ts";
import { ZoomImage } from "./zoom-image.tsx";
import "./detail.css";

function Levels({ post }: { post: SharedAnalysis }) {
  // While there is no `status`, the `note` stands in its place, and with neither the text says
  // that the status is still being worked out.
  const { status, note } = useAnalysisOutcome(post);
  // One number of digits, taken from the post, serves all its prices, so that they line up and
  // compare easily.
  const price = (level?: number) => formatNumber(level, levelDigits(post));
  // The name of a row is also its React key, so no two rows may share one. The ratio gets a row
  // only if the post has one.
  const rows = [
    ["Entry", price(post.entry)],
    ["Stop loss", price(post.sl)],
    ["Take profit", price(post.tp)],
    ...(post.rr === undefined ? [] : [[t("Risk : reward"), ratioText(post.rr)]]),
  ];
  // A part of the sentence below, put in at {price}. It brings its own comma and is empty without
  // a price, so the sentence reads whole either way.
  const since = post.price ? t(", mulai harga {p} saat diposting", { p: price(post.price) }) : "";
  return (
    <>
      <section>
        <h3>Level</h3>
        <dl className="copyable">
          {rows.map(([name, value]) => (
            <Fragment key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </Fragment>
          ))}
        </dl>
      </section>
      <section>
        <h3>Status</h3>
        <p role="status">{status ? <OutcomeBadge outcome={status} /> : (note ?? t("Menghitung status…"))}</p>
        {status?.both && <p>{t("SL dan TP tersentuh di candle yang sama: dihitung SL.")}</p>}
        <p className="field-note">
          {t("Level dikunci saat diposting. Status dihitung aplikasi ini dari harga MT5 akun Anda{price}.", {
            price: since,
          })}
        </p>
      </section>
    </>
  );
}

function Picture({ post }: { post: SharedAnalysis }) {
  // Three outcomes: a string is the picture, null means that there is none to be had, and
  // undefined that it is still loading.
  const src = useAnalysisPicture(post.image);
  const [full, setFull] = useState(false);
  if (!src)
    return <p className="analysis-no-picture">{src === null ? t("Gambar tidak tersedia") : t("Memuat gambar…")}</p>;
  const alt = t("Chart {pair} {tf} dari {name}", { pair: post.pair, tf: post.timeframe, name: post.author.name });
  const leave = () => setFull(false);
  const title = (
    <>
      {post.title} <small className="muted">{`${post.pair} ${post.timeframe} · ${post.author.name}`}</small>
    </>
  );
  // The same picture twice: the one on the page opens the full view, and `onFull` of the one
  // inside the dialog closes it again, just as the dialog's own close does.
  return (
    <>
      <ZoomImage {...{ src, alt }} onFull={() => setFull(true)} />
      {full && (
        <Dialog className="analysis-full" title={title} closeButton onClose={leave}>
          <ZoomImage {...{ src, alt }} full onFull={leave} />
        </Dialog>
      )}
    </>
  );
}

/** All that comes from the service is shown as text, whatever it holds. */
function Post({ post }: { post: SharedAnalysis }) {
  // The broker's symbol appears only where it differs from the pair. The note is split at blank
  // lines: "A", a line break, "B", a blank line and "C" give two paragraphs, the first with both A
  // and B. Windows line ends count too.
  return (
    <>
      <p className="analysis-line">
        <PostMarket post={post} />
        {post.symbol !== post.pair && <span className="muted">{post.symbol}</span>}
        <PostAuthor name={post.author.name} /> ·
        <time className="muted" dateTime={post.createdAt} title={localMoment(post.createdAt, { year: "numeric" })}>
          {timeAgo(post.createdAt)}
        </time>
      </p>
      <div className="analysis-detail-body">
        <Picture post={post} />
        <aside>
          {levelsOf(post) && <Levels post={post} />}
          {post.note && (
            <section className="analysis-note copyable">
              <h3>{t("Penjelasan")}</h3>
              {post.note.split(/(?:\r?\n){2,}/).map((paragraph, n) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
                <p key={n}>{paragraph}</p>
              ))}
            </section>
          )}
        </aside>
      </div>
    </>
  );
}

interface DetailProps {
  id: string;
  /**
   * Goes with every request to the service here: reading, deleting and reporting.
   */
  account: string;
  /** As the list has it; shown until the service has answered. */
  initial?: SharedAnalysis;
  onClose(): void;
  /**
   * Called once the service has deleted the post. `onClose` isn't called then, so it is for the
   * parent to take the dialog away.
   */
  onGone(id: string): void;
}

export function AnalysisDetail({ id, account, initial, onClose, onGone }: DetailProps) {
  // The function stays the same between renders and is a new one only when the account or the id
  // changes.
  const answer = useAnswer(useCallback(() => windowApi.analysisOne(account, id), [account, id]));
  const post = dataOf(answer) ?? initial;
  // Shown in the body only if there is no post at all. With a copy from the list, that copy stays
  // on the page instead.
  const error = errorOf(answer);
  const [said, setSaid] = useState<Said>();
  const [asking, setAsking] = useState(false);

  async function remove(): Promise<void> {
    // The question closes before the request, so that a refusal can be read in the status line of
    // the dialog beneath it.
    setAsking(false);
    const removed = await windowApi.analysisDelete(account, id);
    if (removed.ok) onGone(id);
    else setSaid({ text: removed.error, bad: true });
  }
  const report = async () =>
    setSaid(
      saidOf(
        await windowApi.analysisReport(account, id),
        t("Terima kasih. Analisa ini dilaporkan dan akan diperiksa."),
      ),
    );

  // No buttons until there is a post, since they need its link and whether it is the user's own.
  // Their own post can be deleted, another's only reported. The delete button here merely opens
  // the question.
  const actions = post && (
    <>
      <StatusLine said={said} />
      <Button onClick={() => void copyLink(post.url).then(setSaid)}>{t("Salin link")}</Button>
      <Button onClick={() => void windowApi.analysisOpen(post.url)}>{t("Buka di browser")}</Button>
      {post.mine ? (
        <Button onClick={() => setAsking(true)}>{t("Hapus")}</Button>
      ) : (
        <Button onClick={() => void report()}>{t("Laporkan")}</Button>
      )}
    </>
  );
  // The buttons of that question. `remove` is called from here alone, so deleting takes a second
  // click.
  const answers = (
    <>
      <Button data-autofocus onClick={() => setAsking(false)}>
        {t("Batal")}
      </Button>
      <Button kind="danger" onClick={() => void remove()}>
        {t("Hapus")}
      </Button>
    </>
  );
  // The question is a dialog within this one, so closing or cancelling it leaves the analysis
  // open.
  return (
    <Dialog className="analysis-detail" title={post?.title ?? t("Analisa")} light closeButton {...{ onClose, actions }}>
      {post ? <Post post={post} /> : error ? <ErrorText>{error}</ErrorText> : <p className="muted">{t("Memuat…")}</p>}
      {asking && (
        <Dialog title={post?.title} urgent onClose={() => setAsking(false)} actions={answers}>
          <p>{t("Hapus analisa ini? Link dan gambarnya tidak bisa dibuka lagi.")}</p>
        </Dialog>
      )}
    </Dialog>
  );
}
