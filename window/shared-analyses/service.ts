import { useEffect, useState } from "react";
import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import type { IpcResult } from "../../shared/result.ts";
import { windowApi } from "../base/api.ts";
import { stored } from "../base/state/stored.ts";

/** The post that the screen is to open; it takes it when it appears. */
export const askedAnalysis = stored("zuv.analisa.open", z.string(), "", { session: true });

export interface Said {
  text: string;
  bad?: true;
}

export const saidOf = (answer: IpcResult, done: string): Said =>
  answer.ok ? { text: done } : { text: answer.error, bad: true };

export async function copyLink(url: string): Promise<Said> {
  await windowApi.copyText(url);
  return { text: t("Link disalin.") };
}

/** The answer to `ask`, which may only change with the question. A late answer to an earlier question is dropped. */
export function useAnswer<Answer>(ask: () => Promise<Answer>): Answer | undefined {
  const [got, setGot] = useState<{ ask: unknown; answer: Answer }>();
  useEffect(() => {
    let wanted = true;
    void ask().then((answer) => wanted && setGot({ ask, answer }));
    return () => {
      wanted = false;
    };
  }, [ask]);
  return got?.ask === ask ? got.answer : undefined;
}

export const dataOf = <Data>(answer: IpcResult<Data> | undefined): Data | undefined =>
  answer?.ok ? answer.data : undefined;

export const errorOf = (answer: IpcResult | undefined): string | undefined =>
  answer?.ok === false ? answer.error : undefined;
