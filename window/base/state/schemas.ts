import { z } from "zod";

/** What is stored may come from another version of the program: these keep of it what can be used. */

/**
 * A record whose fields fall back one by one; unknown fields are dropped. `parse({})` gives the defaults.
 *
 *     fields({ mode: z.enum(["normal", "log"]).catch("normal"), pad: clamped(0, 40).catch(6) })
 */
export function fields<Shape extends Record<string, z.ZodCatch>>(shape: Shape) {
  const record = z.object(shape);
  return record.catch(() => record.parse({}));
}

/** A list without the entries that don't pass; what is no list gives `fallback`. */
export const listOf = <T>(entry: z.ZodType<T>, fallback: NoInfer<T>[] = []) =>
  z
    .array(z.unknown())
    .transform((list) =>
      list.flatMap((value) => {
        const read = entry.safeParse(value);
        return read.success ? [read.data] : [];
      }),
    )
    .catch(fallback);

/** A number, brought into its range. */
export const clamped = (least: number, most: number) =>
  z.number().transform((value) => Math.min(most, Math.max(least, value)));

/** One of a table's keys. */
export const keyOf = <Key extends string>(table: Record<Key, unknown>) => z.enum(Object.keys(table) as [Key, ...Key[]]);
