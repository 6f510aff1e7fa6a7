type Fields = Record<string, unknown>;

/** Picks the values of a form's fields from a record. Missing values are as in a new record. */
export const pickFormValues = <Values extends object>(
  row: { [Field in keyof Values]: unknown },
  empty: Values,
) =>
  Object.fromEntries(
    Object.entries(empty).map(([name, nothing]) => [name, (row as Fields)[name] ?? nothing]),
  ) as Values;

/** Fields that depend on each other: if one of them changes, all are sent. */
export type Groups = readonly (readonly string[])[];

/** The fields that were changed since `read`, with all fields of their groups. */
export function findChangedFields(values: object, read: object, groups: Groups = []): Fields {
  const isChanged = (name: string) => !isSame((values as Fields)[name], (read as Fields)[name]);
  const groupOf = (name: string) => groups.find(group => group.includes(name)) ?? [name];
  return Object.fromEntries(Object.entries(values).filter(([name]) => groupOf(name).some(isChanged)));
}

/** Three-way merge of the user's version (`typed`) and the current one (`now`), based on the version `read` before. */
export function mergeChanges<Value>(now: Value, typed: Value, read: Value, groups?: Groups): Value;
export function mergeChanges(now: unknown, typed: unknown, read: unknown, groups?: Groups): unknown {
  if (isList(now) && isList(typed) && isList(read)) return mergeLists(now, typed, read, groups);
  if (!isRecord(now) || !isRecord(typed) || !isRecord(read)) return typed;
  const fields = { ...now };
  for (const [name, value] of Object.entries(findChangedFields(typed, read, groups))) {
    fields[name] = mergeChanges(now[name], value, read[name], groups);
  }
  return fields;
}

/** Rows are identified by their `key`, and plain values by themselves. Lists of other rows are merged as one value. */
const keyOf = (row: unknown) => (isRecord(row) ? row.key : row);

/** Merges the rows that the user added, removed and changed into the current list. */
function mergeLists(now: unknown[], typed: unknown[], read: unknown[], groups?: Groups): unknown[] {
  if ([...now, ...read].some(row => keyOf(row) === undefined)) return typed;
  const findIn = (list: unknown[], row: unknown) => list.find(each => keyOf(each) === keyOf(row));
  const merged = typed.flatMap(row => {
    const [stored, base] = [findIn(now, row), findIn(read, row)];
    if (stored !== undefined || base === undefined) return [mergeChanges(stored, row, base, groups)];
    // Another user has removed the row. If this user has changed it, it is added as a new one.
    return isSame(row, base) ? [] : [{ ...(row as Fields), key: undefined }];
  });
  const added = now.filter(row => findIn(read, row) === undefined && findIn(typed, row) === undefined);
  return [...merged, ...added];
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** True for an object with fields, not for a file. */
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !isList(value) && !(value instanceof Blob);

/** True if two users can change parts of the value at the same time. */
export const isListOrRecord = (value: unknown) => isList(value) || isRecord(value);

const isSame = (value: unknown, other: unknown) => JSON.stringify(value) === JSON.stringify(other);

/** Trims texts and replaces empty ones with null, as the server stores them. */
export const blanksToNull = (values: object): Fields =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() || null : value,
    ]),
  );
