import { useCallback, useEffect, useState } from "react";
import { type CliModelList, MODEL_ALIASES } from "../../../shared/ai-clients.ts";
import { windowApi } from "../../base/api.ts";
import type { WatchForm } from "./form.ts";

const USUAL: CliModelList = { models: MODEL_ALIASES, live: false };

/** The models that the user's AI program offers; no list while it is being asked. */
export function useModelList(): { list: CliModelList | undefined; askAgain(): void } {
  const [list, setList] = useState<CliModelList>();
  const ask = useCallback(async (refresh: boolean) => {
    setList(undefined);
    const answer = await windowApi.watchModels(refresh).catch(() => USUAL);
    setList(answer.models.length > 0 ? answer : USUAL);
  }, []);
  useEffect(() => void ask(false), [ask]);
  return { list, askAgain: () => void ask(true) };
}

/** The model that the form's fields stand for; one that the list lacks is shown as typed. */
export function modelChoice(form: WatchForm, list: CliModelList | undefined) {
  const { models } = list ?? USUAL;
  const chosen = form.model ?? models[0].value;
  const listed = models.some(({ value }) => value === chosen);
  const typed = form.typesModel || (list !== undefined && !listed);
  return {
    options: listed || list ? models : [{ value: chosen, name: chosen }, ...models],
    typed,
    model: typed ? form.typedModel.trim() || models[0].value : chosen,
  };
}
