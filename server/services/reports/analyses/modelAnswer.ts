import { asJsonRecord, type JsonRecord, readKey, readNumber, readText } from '../../../utils/input.ts';

/** Answer of the language model, or a part of it. Untrusted input: any member can be missing or of another type. */
export type ModelAnswer = JsonRecord;

export const answersIn = (list: unknown): ModelAnswer[] =>
  Array.isArray(list) ? list.map(asJsonRecord) : [];

/** Throws if a part is missing without which there is no result. */
export function requirePart(answer: ModelAnswer, name: string): unknown {
  const part = answer[name];
  if (typeof part === 'object' && part !== null) return part;
  throw new Error(`The language model answered without ${name}`);
}

export const numberIn = (answer: ModelAnswer, name: string) => readNumber(answer[name]) ?? null;

/** A quantity or an amount of money; null if it is negative. */
export const amountIn = (answer: ModelAnswer, name: string) => {
  const amount = numberIn(answer, name);
  return amount === null || amount < 0 ? null : amount;
};

export const textIn = (answer: ModelAnswer, name: string) => readText(answer[name])?.trim() || null;

export const textsIn = (answer: ModelAnswer, name: string): string[] => {
  const list = answer[name];
  return Array.isArray(list) ? list.flatMap(text => readText(text)?.trim() || []) : [];
};

export const LEVELS = ['HIGH', 'MEDIUM', 'LOW'] as const;

/** One of the allowed words, or null. */
export const wordIn = <Word extends string>(answer: ModelAnswer, name: string, words: readonly Word[]) =>
  words.find(word => word === textIn(answer, name)?.toUpperCase()) ?? null;

/**
 * Pairs each product that was sent with the model's entry for it, in the order of the answer. Repeated and unknown
 * products are ignored.
 */
export function matchProducts<Product extends { product_id: number }>(
  list: unknown,
  products: readonly Product[],
): [Product, ModelAnswer][] {
  const left = new Map(products.map(product => [product.product_id, product]));
  return answersIn(list).flatMap((answer): [Product, ModelAnswer][] => {
    const key = readKey(answer.product_id) ?? 0;
    const product = left.get(key);
    left.delete(key);
    return product ? [[product, answer]] : [];
  });
}
