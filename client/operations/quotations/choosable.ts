/** One of all clients, or of all products. */
export interface Choosable {
  key: string;
  text: string;
}

/** How a search finds them. */
export const choosable = {
  keyOf: ({ key }: Choosable) => key,
  textOf: ({ text }: Choosable) => text,
};
