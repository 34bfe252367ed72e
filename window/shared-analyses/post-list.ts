/*
 * Keeps the posts read so far in a store, with the cursor for the next page. Each loadMore sends
 * that cursor and appends what comes back, leaving out ids already listed.
 */
import type { AnalysisPage, SharedAnalysis } from "../../shared/analyses.ts";
import type { IpcResult } from "../../shared/result.ts";
import { store } from "../base/state/store.ts";

interface Listed {
  items: SharedAnalysis[];
  busy: boolean;
  next?: string;
  total?: number;
  error?: string;
}

/** One list of posts, read page by page. Another filter or account is another list, so their answers never mix. */
export function postList(ask: (before: string | undefined) => Promise<IpcResult<AnalysisPage>>) {
  const listed = store<Listed>({ items: [], busy: true });

  async function loadMore(): Promise<void> {
    listed.patch({ busy: true });
    const answer = await ask(listed.get().next);
    // Items and cursor stay, so another try asks for the same page.
    if (!answer.ok) return listed.patch({ busy: false, error: answer.error });
    // Read after the wait, since a post may have been removed meanwhile.
    const { items, total } = listed.get();
    const fresh = answer.data?.items.filter(({ id }) => !items.some((known) => known.id === id)) ?? [];
    listed.set({
      items: [...items, ...fresh],
      busy: false,
      next: answer.data?.next,
      total: total ?? answer.data?.total,
    });
  }

  function remove(id: string): void {
    const { items, total } = listed.get();
    // An unknown total stays unknown.
    listed.patch({ items: items.filter((post) => post.id !== id), total: total && total - 1 });
  }

  return { listed, loadMore, remove };
}
