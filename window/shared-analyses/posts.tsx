/*
 * Shows one shared post as a button, either as a card with a large picture or as a compact row
 * with its outcome. Both take the same props, so a list can swap one for the other. Only the row
 * has the outcome worked out.
 */
import type { SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { levelsOf } from "./outcome.ts";
import { AnalysisPicture, OutcomeBadge, PostAuthor, PostMarket } from "./parts.tsx";
import { ratioText, timeAgo } from "./texts.ts";
import { useAnalysisOutcome } from "./use-outcome.ts";

interface PostProps {
  post: SharedAnalysis;
  onOpen(): void;
}

/**
 * The thumbnail is shown first; if it is less than 900 pixels wide, `post.image` is asked for and
 * takes its place.
 */
export function AnalysisCard({ post, onOpen }: PostProps) {
  // Everything inside is a span, because a button may hold only phrasing content.
  return (
    <button type="button" className="analysis-card" onClick={onOpen}>
      <AnalysisPicture path={post.thumb} fallback={{ path: post.image, minWidth: 900 }} />
      <span className="analysis-card-words">
        <span className="analysis-line">
          <PostMarket post={post} />
          {post.rr !== undefined && (
            <span className="analysis-end muted" title={t("Risk : reward")}>
              {ratioText(post.rr)}
            </span>
          )}
        </span>
        <span className="analysis-title">{post.title}</span>
        <span className="analysis-line muted">
          <PostAuthor name={post.author.name} />
          <span className="analysis-end">
            {timeAgo(post.createdAt)}
            {post.visibility === "LINK" && ` · ${t("hanya link")}`}
          </span>
        </span>
      </span>
    </button>
  );
}

export function AnalysisRow({ post, onOpen }: PostProps) {
  const { status, note } = useAnalysisOutcome(post);
  // Stands in while there is no outcome: a post without a direction or with a level missing can't
  // be judged, a note means the attempt ended without a verdict and becomes the tooltip, and
  // otherwise the answer is still awaited.
  const without = levelsOf(post) ? (note ? "–" : t("Menghitung…")) : t("Tanpa level");
  return (
    <button type="button" className="analysis-row" onClick={onOpen}>
      <AnalysisPicture path={post.thumb} />
      <span>
        <span className="analysis-title">{post.title}</span>
        <span className="analysis-line">
          <PostMarket post={post} />
          <span className="muted">
            {post.visibility === "LINK" ? t("Hanya link") : t("Publik")} · {timeAgo(post.createdAt)}
          </span>
        </span>
      </span>
      {status ? (
        <OutcomeBadge outcome={status} />
      ) : (
        <span className="muted" title={note}>
          {without}
        </span>
      )}
    </button>
  );
}
