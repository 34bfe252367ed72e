import { useCallback, useRef, useState } from "react";
import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { Unsent, useUnsent } from "./unsent.ts";

/** What a form's user has changed in it, as a record of its own: others may change the stored one meanwhile. */
export interface Edits<Form> {
  typed: Partial<Form>;
  /** What the form had in these fields when its user came to them. */
  before: Partial<Form>;
}

export const NO_EDITS = { typed: {}, before: {} };

const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);
const namesOf = <Form extends object>(fields: Partial<Form>) => Object.keys(fields) as (keyof Form)[];
const pick = <Form extends object>(form: Form, names: readonly (keyof Form)[]) =>
  Object.fromEntries(names.map((name) => [name, form[name]])) as Partial<Form>;

export const withTyped = <Form extends object>(
  { typed, before }: Edits<Form>,
  form: Form,
  fields: Partial<Form>,
): Edits<Form> => ({ typed: { ...typed, ...fields }, before: { ...pick(form, namesOf(fields)), ...before } });

/** Whether somebody else has changed a field that was typed into, and to something else. */
export const isOvertaken = <Form extends object>(form: Form, { typed, before }: Edits<Form>): boolean =>
  namesOf(typed).some((name) => !same(form[name], before[name]) && !same(form[name], typed[name]));

export const overtakenText = (): string =>
  t("Yang Anda ubah di sini juga sudah diubah di tempat lain, mungkin oleh AI. Simpan lagi untuk menimpanya.");

/** What was typed into a form that is left without saving, kept for good; with `useEdits`. */
export class UnsentEdits<Form extends object> extends Unsent<Edits<Form>> {
  constructor(name: string, fields: z.ZodType<Partial<Form>>) {
    super(name, z.object({ typed: fields, before: fields }));
  }
}

/**
 * A form over a stored record. Only what is typed is laid over `stored`, which may change under it, and that outlasts the
 * form until it is saved or given up. `of` tells the records apart.
 */
export function useEdits<Form extends object>(unsent: UnsentEdits<Form>, stored: Form, of: string | undefined) {
  const [edits, setEdits] = useUnsent<Edits<Form>>(unsent, () => NO_EDITS, of);
  const [restored, setRestored] = useState(() =>
    namesOf(edits.typed).some((name) => !same(stored[name], edits.typed[name])),
  );
  const latest = useRef(stored);
  latest.current = stored;
  return {
    form: { ...stored, ...edits.typed },
    edits,
    change: useCallback(
      (fields: Partial<Form>) => setEdits((now) => withTyped(now, latest.current, fields)),
      [setEdits],
    ),
    /** From here on the user knows what stands there, and writes over it. */
    know: (form: Form) => setEdits((now) => ({ ...now, before: pick(form, namesOf(now.typed)) })),
    /** It began with what was left in it. */
    restored,
    reset() {
      setEdits(NO_EDITS);
      setRestored(false);
    },
    forget: () => unsent.forget(of),
  };
}
