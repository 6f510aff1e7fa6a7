type Fields = Record<string, unknown>;

/** What a record has in the fields of a form. Where it has nothing, the field is as for a new one. */
export const valuesIn = <Values extends object>(row: object, empty: Values) =>
  Object.fromEntries(
    Object.entries(empty).map(([name, nothing]) => [name, (row as Fields)[name] ?? nothing]),
  ) as Values;

/** Of the fields those that were changed: somebody else may have changed the others since the form was opened. */
export const changesOf = (fields: Fields, before: Fields = {}) =>
  Object.fromEntries(Object.entries(fields).filter(([name, value]) => !isSame(value, before[name])));

/** A field may hold a list, as of what a role allows. */
const isSame = (value: unknown, other: unknown) => JSON.stringify(value) === JSON.stringify(other);

export const changedTexts = (values: object, before: object | undefined) =>
  changesOf(withoutBlanks(values), before && withoutBlanks(before));

/** A field that was emptied loses its value. */
const withoutBlanks = (values: object) =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() || null : value,
    ]),
  );
