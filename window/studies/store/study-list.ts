import type { StudyAction } from "../../base/chart/study-view.ts";
import { store } from "../../base/state/store.ts";
import { nextUndoStamp, type UndoStamps } from "../../base/state/undo-stamp.ts";
import { findStudy, type StudyDefinition } from "../definitions.ts";
import { MAX_STUDIES, newStudyInstance, type StudyChanges, type StudyInstance } from "../instance.ts";
import { loadPairStudies, removedStudies, storedStudies } from "./stored-lists.ts";

const MAX_STEPS = 100;
const MAX_REMOVED = 5;
/** Edits of one thing that follow each other within this time are one step: a drag, a number typed digit by digit. */
const MERGE_MS = 1500;

type List = readonly StudyInstance[];

interface StudyUndoStep {
  before: List;
  after: List;
  /** The stamps of when it was made, and last undone. */
  seq: number;
  undone: number;
  tag: string | undefined;
  at: number;
}

/** The uid of the study whose pane fills the chart. */
export const maxPane = store<string | null>(null);

const sameStudy = (a: StudyInstance, b: StudyInstance) =>
  a.uid === b.uid || (a.type === b.type && JSON.stringify(a.inputs) === JSON.stringify(b.inputs));
const missingFrom = (list: List) => (study: StudyInstance) => !list.some(({ uid }) => uid === study.uid);

function remember(gone: List): void {
  if (gone.length === 0) return;
  const older = removedStudies.get().filter((old) => !gone.some((study) => sameStudy(study, old)));
  removedStudies.set([...gone, ...older].slice(0, MAX_REMOVED));
}

/** By pair: the studies that `keepOnly` took out, each with its place. A deleted script may be put back. */
const takenOut = new Map<string, readonly { study: StudyInstance; at: number }[]>();

/** The studies of one pair, or with "" of all, and the way back through their changes. */
export class StudyList {
  readonly steps = store<{ undo: readonly StudyUndoStep[]; redo: readonly StudyUndoStep[] }>({ undo: [], redo: [] });
  readonly #pair: string;
  #newest = 0;

  constructor(pair: string) {
    this.#pair = pair;
  }

  get #list(): List {
    return loadPairStudies(this.#pair);
  }

  /** Stores the list as the pair's own, without what couldn't be read of it. */
  open(): void {
    this.#write(this.#list);
  }

  /** Takes out, without a step, the studies that don't pass, and puts them back where they were once they do. */
  keepOnly(passes: (study: StudyInstance) => boolean): void {
    const list = [...this.#list];
    const before = takenOut.get(this.#pair) ?? [];
    const back = before.filter(({ study }) => passes(study) && missingFrom(list)(study));
    for (const { study, at } of back) list.splice(at, 0, study);
    const gone = list.flatMap((study, at) => (passes(study) ? [] : { study, at }));
    const still = before.filter(({ study }) => !passes(study) && missingFrom(list)(study));
    takenOut.set(this.#pair, [...still, ...gone]);
    if (back.length + gone.length > 0) this.#write(list.filter(passes));
  }

  /** False when the chart is full. */
  readonly add = (def: StudyDefinition, { inputs, tf }: Pick<StudyChanges, "inputs" | "tf"> = {}): boolean => {
    const study = newStudyInstance(def);
    return this.#append({ ...study, inputs: { ...study.inputs, ...inputs }, ...(tf && { tf }) });
  };

  readonly patch = (uid: string, changes: StudyChanges): void =>
    this.#commit(this.#changed(uid, changes), `patch:${uid}:${Object.keys(changes).sort().join()}`);

  readonly remove = (uid: string): void => {
    remember(this.#list.filter((study) => study.uid === uid));
    this.#commit(this.#list.filter((study) => study.uid !== uid));
  };

  readonly removeAll = (): void => {
    remember(this.#list);
    this.#commit([]);
  };

  /** Hides all while any is shown, else shows all. */
  readonly hideAll = (): void => {
    const hidden = this.#list.some((study) => !study.hidden);
    this.#commit(this.#list.map((study) => ({ ...study, hidden })));
  };

  /** Puts a removed study back; false when it is forgotten or the chart is full. */
  readonly restore = (uid: string): boolean => {
    const old = removedStudies.get().find((study) => study.uid === uid);
    if (!old) return false;
    const free = missingFrom(this.#list)(old) ? uid : `${old.type}-${Date.now().toString(36)}r`;
    if (!this.#append({ ...old, uid: free, hidden: false })) return false;
    removedStudies.update((removed) => removed.filter((study) => study.uid !== uid));
    return true;
  };

  /** Sets the list whole, whatever its length, and forgets the way back. */
  readonly replace = (list: List): void => {
    this.#apply(list);
    this.steps.set({ undo: [], redo: [] });
  };

  readonly act = (uid: string, action: Exclude<StudyAction, "settings">): void => {
    const study = this.#list.find((study) => study.uid === uid);
    if (!study) return;
    if (action === "remove") this.remove(uid);
    else if (action === "hide") this.#commit(this.#changed(uid, { hidden: !study.hidden }));
    else if (action === "fold") this.#write(this.#changed(uid, { collapsed: !study.collapsed }));
    else if (action === "max") maxPane.update((now) => (now === uid ? null : uid));
    else this.#swapPane(study, action === "up" ? -1 : 1);
  };

  readonly undo = (): void => {
    const { undo, redo } = this.steps.get();
    const step = undo.at(-1);
    if (!step) return;
    this.steps.set({ undo: undo.slice(0, -1), redo: [...redo, { ...step, undone: nextUndoStamp() }] });
    this.#travel(step.before);
  };

  readonly redo = (): void => {
    const { undo, redo } = this.steps.get();
    const step = redo.at(-1);
    if (!step) return;
    this.steps.set({ undo: [...undo, step], redo: redo.slice(0, -1) });
    remember(step.before.filter(missingFrom(step.after)));
    this.#travel(step.after);
  };

  readonly peek = (): UndoStamps => {
    const { undo, redo } = this.steps.get();
    return { undo: undo.at(-1)?.seq ?? 0, redo: redo.at(-1)?.undone ?? 0, newest: this.#newest };
  };

  readonly dropRedo = (): void => this.steps.patch({ redo: [] });

  #changed(uid: string, changes: StudyChanges): List {
    return this.#list.map((study) => (study.uid === uid ? { ...study, ...changes } : study));
  }

  #append(study: StudyInstance): boolean {
    if (this.#list.length >= MAX_STUDIES) return false;
    this.#commit([...this.#list, study]);
    return true;
  }

  #swapPane(study: StudyInstance, by: 1 | -1): void {
    const panes = this.#list.filter(({ type }) => findStudy(type)?.pane);
    const other = panes.includes(study) ? panes[panes.indexOf(study) + by] : undefined;
    if (other) this.#commit(this.#list.map((each) => (each === study ? other : each === other ? study : each)));
  }

  #commit(after: List, tag?: string): void {
    const before = this.#list;
    if (JSON.stringify(after) === JSON.stringify(before)) return;
    const { undo, redo } = this.steps.get();
    const at = Date.now();
    const last = undo.at(-1);
    if (tag && last?.tag === tag && at - last.at < MERGE_MS && redo.length === 0) {
      this.steps.patch({ undo: undo.with(-1, { ...last, after, at }) });
    } else {
      this.#newest = nextUndoStamp();
      const step = { before, after, seq: this.#newest, undone: 0, tag, at };
      this.steps.set({ undo: [...undo, step].slice(-MAX_STEPS), redo: [] });
    }
    this.#apply(after);
  }

  /** Folding makes no step, so going back through the steps leaves panes folded as they are. */
  #travel(list: List): void {
    const folded = new Map(this.#list.map(({ uid, collapsed }) => [uid, collapsed]));
    this.#apply(list.map((study) => ({ ...study, collapsed: folded.get(study.uid) ?? study.collapsed })));
  }

  #apply(list: List): void {
    this.#write(list);
    const removed = removedStudies.get();
    if (!removed.every(missingFrom(list))) removedStudies.set(removed.filter(missingFrom(list)));
  }

  #write(list: List): void {
    storedStudies(this.#pair).set([...list]);
  }
}
