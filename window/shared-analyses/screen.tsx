/*
 * Shows either everyone's posts, which can be filtered by pair, or the account's own. The choice,
 * the pair and the account together make a list, and a change to one of them starts a new list
 * that loads its first page. Opening a post lays the detail over the list. A deletion there comes
 * back through `gone`, which corrects the list in place.
 */
import { useCallback, useEffect, useMemo, useState } from "react";
import type { SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { Button } from "../base/widgets/button.tsx";
import { Chips } from "../base/widgets/chips.tsx";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { Toast } from "../base/widgets/toast.tsx";
import { useBriefly } from "../base/widgets/use-briefly.ts";
import { AnalysisDetail } from "./detail.tsx";
import { postList } from "./post-list.ts";
import { AnalysisCard, AnalysisRow } from "./posts.tsx";
import { askedAnalysis, dataOf, useAnswer } from "./service.ts";
import "./screen.css";

const TOAST_MS = 5000;
/**
 * Kept outside the component so that it stays the same function: useAnswer asks again whenever its
 * function changes.
 */
const askPairs = () => windowApi.analysisPairs();

function PairChips({ pair, onPair }: { pair: string; onPair(pair: string): void }) {
  const pairs = dataOf(useAnswer(askPairs))?.pairs;
  // With a pair chosen the chips stay even when no pair is left, or the filter couldn't be
  // cleared.
  if (!pairs || (pairs.length === 0 && !pair)) return null;
  // The empty value stands for no filter; with counts of 3 and 2 this chip shows 5.
  const all = { pair: "", count: pairs.reduce((sum, { count }) => sum + count, 0) };
  const chips = [all, ...pairs].map(({ pair: value, count }) => ({
    value,
    label: (
      <>
        {value || t("Semua")} {count > 0 && <small>{count}</small>}
      </>
    ),
    pressed: value === pair,
  }));
  return <Chips label={t("Saring per pair")} chips={chips} onPress={onPair} />;
}

function OwnTiles({ account, total }: { account: string; total: number | undefined }) {
  // The callback changes only with the account, so a render alone doesn't ask again.
  const author = dataOf(useAnswer(useCallback(() => windowApi.analysisMe(account), [account])));
  // A value that is missing shows as a dash, while a 0 stays a 0.
  const tiles = [
    [t("Dibagikan"), total],
    [author ? t("Sisa hari ini dari {n}", { n: author.perDay }) : t("Sisa hari ini"), author?.leftToday],
    [t("Nama penulis"), author?.name],
  ];
  return (
    <dl className="analyses-tiles">
      {tiles.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value ?? "–"}</dd>
        </div>
      ))}
    </dl>
  );
}

function emptyText(mine: boolean, pair: string): string {
  // Comes before the pair, which stays chosen while one's own posts are shown but doesn't filter
  // them.
  if (mine) return t("Belum ada. Buka Pasar, atur chart, lalu tekan Bagikan di bilah atas chart.");
  if (pair) return t("Belum ada analisa {pair} dalam 30 hari terakhir.", { pair });
  return t("Belum ada analisa. Jadilah yang pertama: tekan Bagikan di bilah atas chart Pasar.");
}

/** The charts that users have shared: everyone's, or one's own with what became of them. */
export function AnalysesScreen() {
  const account = useApp().active?.key ?? "";
  const [which, setWhich] = useState<"all" | "mine">("all");
  const [pair, setPair] = useState("");
  const [open, setOpen] = useState<{ id: string; initial?: SharedAnalysis }>();
  const [deleted, setDeleted] = useState(0);
  const [toast, showToast] = useBriefly(TOAST_MS);
  const mine = which === "mine";

  // The old list keeps its own store, so an answer that arrives late for it never shows up in the
  // new one. `pair` matters only for the feed, yet it may change only there, as the chips are
  // hidden otherwise.
  const list = useMemo(
    () =>
      postList((before) =>
        mine
          ? windowApi.analysisMine(account, before)
          : windowApi.analysisFeed(account, { pair: pair || undefined, before }),
      ),
    [mine, pair, account],
  );
  const { items, busy, next, total, error } = list.listed.use();
  // `void` turns the promise into undefined, since React takes what an effect returns for its
  // cleanup. The list is memoized, so this runs once for each new one and not after every page.
  useEffect(() => void list.loadMore(), [list]);
  // Looks once, when the screen appears. Only the id is known here, so the detail opens without an
  // `initial` post.
  useEffect(() => {
    const id = askedAnalysis.take();
    if (id) setOpen({ id });
  }, []);

  const gone = (id: string) => {
    setOpen(undefined);
    // The row goes at once and the pages already read stay, where a new list would start again
    // from the first.
    list.remove(id);
    setDeleted(deleted + 1);
    showToast(t("Analisa dihapus."));
  };
  // Rows work out each post's outcome, which the cards for everyone's posts leave out. The capital
  // lets JSX use it as a component.
  const Post = mine ? AnalysisRow : AnalysisCard;
  return (
    <Page className="analyses">
      <PageHead
        title={t("Analisa")}
        lead={
          mine
            ? t("Analisa yang Anda bagikan dari chart.")
            : t("Analisa chart yang dibagikan pengguna ZUV. Bukan saran keuangan.")
        }
        views={
          <SegmentedChoice
            label={t("Daftar analisa")}
            value={which}
            options={[
              { value: "all", label: t("Semua pengguna") },
              { value: "mine", label: t("Analisa saya") },
            ]}
            onChange={setWhich}
          />
        }
      />
      {/* Made anew after a deletion, which changes their counts. */}
      {mine ? (
        <OwnTiles key={deleted} {...{ account, total }} />
      ) : (
        <PairChips key={deleted} pair={pair} onPair={setPair} />
      )}
      {error && <ErrorText>{error}</ErrorText>}
      {!error && items.length === 0 && <EmptyLine>{busy ? t("Memuat…") : emptyText(mine, pair)}</EmptyLine>}
      <ul className={mine ? "analyses-rows" : "analyses-cards"} aria-busy={busy}>
        {items.map((post) => (
          <li key={post.id}>
            <Post post={post} onOpen={() => setOpen({ id: post.id, initial: post })} />
          </li>
        ))}
      </ul>
      {next && (
        <Button className="analyses-more" disabled={busy} onClick={() => void list.loadMore()}>
          {busy ? t("Memuat…") : t("Muat lagi")}
        </Button>
      )}
      <Toast text={toast} />
      {open && <AnalysisDetail {...open} account={account} onClose={() => setOpen(undefined)} onGone={gone} />}
    </Page>
  );
}
