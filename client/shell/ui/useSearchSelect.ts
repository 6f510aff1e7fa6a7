import { useDeferredValue, useMemo, useState } from 'react';
import { plainText } from '../values/plainText.ts';
import { useDrawnRows } from './useDrawnRows.tsx';

export interface Searchable<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** What the field shows of an item, and finds it by. */
  textOf: (item: Item) => string;
  /** The key of what is chosen; empty for nothing. */
  value: string;
  onChoose: (key: string) => void;
}

interface Found<Item> {
  item: Item;
  words: string;
}

function match<Item>(among: readonly Found<Item>[], search: string) {
  const wanted = search.split(/\s+/);
  return among.filter(({ words }) => wanted.every(word => words.includes(word)));
}

/** What a field does that finds one of many items by its words. */
export function useSearchSelect<Item>({ items, keyOf, textOf, value, onChoose }: Searchable<Item>) {
  const [isOpen, setOpen] = useState(false);
  const [draft, setDraft] = useState<{ text: string; over: string }>();
  /** None while the field shows what is chosen. Another choice, made elsewhere, takes its place. */
  const typed = draft?.over === value ? draft.text : undefined;
  /** Where the keys or the search have led; none while somebody only looks. */
  const [place, setPlace] = useState<number>();
  const wanted = plainText(typed ?? '');
  const search = useDeferredValue(wanted);

  // Nobody should wait for thousands of words before the form shows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: how an item is written does not change
  const searchable = useMemo(
    () => (isOpen ? items.map(item => ({ item, words: plainText(textOf(item)) })) : []),
    [isOpen, items],
  );
  const matching = useMemo(() => match(searchable, search), [searchable, search]);
  const { drawn = [], end } = useDrawnRows(matching, { search });
  const found = drawn.map(({ item }) => item);
  const active = found[Math.min(place ?? 0, found.length - 1)];
  const chosen = useMemo(() => items.find(item => keyOf(item) === value), [items, keyOf, value]);

  const open = () => {
    if (isOpen) return;
    setPlace(undefined);
    setOpen(true);
  };
  /** Shows again what is chosen. */
  const close = () => {
    setOpen(false);
    setDraft(undefined);
  };
  const choose = (item: Item) => {
    onChoose(keyOf(item));
    close();
  };
  /** The list may still show what fitted before the last key. */
  const take = () => {
    const item = search === wanted ? active : match(searchable, wanted)[0]?.item;
    if (item !== undefined) choose(item);
  };
  /** Chooses the only item that fits the text, and nothing for an emptied field. Any other text stays undecided. */
  const settle = () => {
    setOpen(false);
    if (typed === undefined) return;
    if (wanted === '') {
      if (value !== '') onChoose('');
      return close();
    }
    const fitting = match(searchable, wanted);
    const exact = fitting.filter(({ words }) => words === wanted);
    const [only, ...others] = exact.length > 0 ? exact : fitting;
    if (only && others.length === 0) choose(only.item);
  };
  return {
    isOpen,
    open,
    close,
    settle,
    isUndecided: Boolean(typed),
    shown: typed ?? (chosen ? textOf(chosen) : ''),
    type: (text: string) => {
      open();
      setPlace(text ? 0 : undefined);
      setDraft({ text, over: value });
    },
    found,
    end,
    /** What Enter chooses. */
    active,
    move: (steps: number) => {
      if (isOpen) setPlace(Math.max(0, Math.min((place ?? 0) + steps, found.length - 1)));
      else open();
    },
    choose,
    take,
    /** Whoever goes on to the next field takes along what she was led to. */
    leave: () => place !== undefined && take(),
  };
}
