/*
 * Builds the desktop notes about scheduled tasks: `taskNote` takes its title from `titleOf` and
 * sends the whole note through `cutNote`, which limits the body.
 */
import { t } from "../../shared/i18n/t.ts";
import { taskText } from "../../shared/task-text.ts";
import type { DesktopNote } from "../notices/notifier.ts";
import type { TaskRow } from "./outcome.ts";

const MAX_NOTE = 300;

export const workOf = ({ data }: TaskRow): string => taskText(data);

export const titleOf = ({ id }: TaskRow, account: string | null | undefined): string =>
  account ? t("Tugas terjadwal #{id} untuk akun {account}", { id, account }) : t("Tugas terjadwal #{id}", { id });

/**
 * Returns a copy, so the caller's note keeps its full body; one of 300 characters or fewer stays
 * whole.
 */
export const cutNote = (note: DesktopNote): DesktopNote => ({ ...note, body: note.body.slice(0, MAX_NOTE) });

/** `account` is how a note names the task's. */
export const taskNote = (row: TaskRow, account: string | undefined, body: string, route: string): DesktopNote =>
  cutNote({ title: titleOf(row, account), body, route, account: row.account ?? undefined });
