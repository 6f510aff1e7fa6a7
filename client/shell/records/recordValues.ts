type Fields = Record<string, unknown>;

/** What a record has in the fields of a form. Where it has nothing, the field is as for a new one. */
export const valuesIn = <Values extends object>(row: object, empty: Values) =>
  Object.fromEntries(
    Object.entries(empty).map(([name, nothing]) => [name, (row as Fields)[name] ?? nothing]),
  ) as Values;

/** Fields that mean something together: whoever changes one of them means them all. */
export type Groups = readonly (readonly string[])[];

/** The fields in which somebody has typed since they were read. */
export function typedIn(values: object, read: object, groups: Groups = []): Fields {
  const isTyped = (name: string) => !isSame((values as Fields)[name], (read as Fields)[name]);
  const beside = (name: string) => groups.find(group => group.includes(name)) ?? [name];
  return Object.fromEntries(Object.entries(values).filter(([name]) => beside(name).some(isTyped)));
}

/** What is so now, with what somebody has typed since it was read laid over it. */
export function withTyped<Value>(now: Value, typed: Value, read: Value, groups?: Groups): Value;
export function withTyped(now: unknown, typed: unknown, read: unknown, groups?: Groups): unknown {
  if (isList(now) && isList(typed) && isList(read)) return listWithTyped(now, typed, read, groups);
  if (!isRecord(now) || !isRecord(typed) || !isRecord(read)) return typed;
  const fields = { ...now };
  for (const [name, value] of Object.entries(typedIn(typed, read, groups))) {
    fields[name] = withTyped(now[name], value, read[name], groups);
  }
  return fields;
}

/** Rows are known by their `key`, and plain values by themselves. A list of other rows is one value. */
const keyOf = (row: unknown) => (isRecord(row) ? row.key : row);

/** Of a list, what somebody has put in, taken out and changed. */
function listWithTyped(now: unknown[], typed: unknown[], read: unknown[], groups?: Groups): unknown[] {
  if ([...now, ...read].some(row => keyOf(row) === undefined)) return typed;
  const findIn = (list: unknown[], row: unknown) => list.find(each => keyOf(each) === keyOf(row));
  const own = typed.flatMap(row => {
    const [there, before] = [findIn(now, row), findIn(read, row)];
    if (there !== undefined || before === undefined) return [withTyped(there, row, before, groups)];
    // Somebody else has taken it out. What was typed in it is put in anew.
    return isSame(row, before) ? [] : [{ ...(row as Fields), key: undefined }];
  });
  const added = now.filter(row => findIn(read, row) === undefined && findIn(typed, row) === undefined);
  return [...own, ...added];
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** A value with fields of its own, and no file. */
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !isList(value) && !(value instanceof Blob);

/** Whether it has parts that others may change at the same time. */
export const hasParts = (value: unknown) => isList(value) || isRecord(value);

const isSame = (value: unknown, other: unknown) => JSON.stringify(value) === JSON.stringify(other);

/** Texts as the server stores them: a field that was emptied loses its value. */
export const withoutBlanks = (values: object): Fields =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() || null : value,
    ]),
  );
