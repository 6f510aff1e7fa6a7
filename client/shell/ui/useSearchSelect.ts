import { useDeferredValue, useMemo, useState } from 'react';
import { exactMatchesFirst } from '../values/exactMatchesFirst.ts';
import { foldText } from '../values/foldText.ts';
import { useInfiniteScroll } from './useInfiniteScroll.tsx';

export interface SearchSelectOptions<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** Text of an item, which is shown and searched. */
  textOf: (item: Item) => string;
  /** Other texts by which an item is found, such as barcodes, normalized by `foldText`. */
  codesOf?: (item: Item) => readonly string[];
  /** Key of the selected item; empty if there is none. */
  value: string;
  onChoose: (key: string) => void;
}

interface Found<Item> {
  item: Item;
  /** The displayed text and the codes. */
  names: readonly string[];
  words: string;
}

function match<Item>(among: readonly Found<Item>[], search: string) {
  const wanted = search.split(/\s+/);
  const found = among.filter(({ words }) => wanted.every(word => words.includes(word)));
  return exactMatchesFirst(found, search, ({ names }) => names);
}

/** State of a combobox that searches items by words. */
export function useSearchSelect<Item>(options: SearchSelectOptions<Item>) {
  const { items, keyOf, textOf, codesOf, value, onChoose } = options;
  const [isOpen, setOpen] = useState(false);
  const [draft, setDraft] = useState<{ text: string; over: string }>();
  /** The typed text; undefined while the field shows the selected item. A selection made elsewhere replaces it. */
  const typed = draft?.over === value ? draft.text : undefined;
  /** Index of the option highlighted by keys or by the search; undefined while the user only looks at the list. */
  const [activeIndex, setActiveIndex] = useState<number>();
  const wanted = foldText(typed ?? '');
  const search = useDeferredValue(wanted);

  // Only while the list is open, so that thousands of items do not delay the form.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text of an item does not change
  const searchable = useMemo(
    () =>
      (isOpen ? items : []).map(item => {
        const names = [foldText(textOf(item)), ...(codesOf?.(item) ?? [])];
        return { item, names, words: names.join(' ') };
      }),
    [isOpen, items],
  );
  const matching = useMemo(() => match(searchable, search), [searchable, search]);
  const { drawn = [], end } = useInfiniteScroll(matching, { search });
  const found = drawn.map(({ item }) => item);
  const active = activeIndex === undefined ? undefined : found[Math.min(activeIndex, found.length - 1)];
  const chosen = useMemo(() => items.find(item => keyOf(item) === value), [items, keyOf, value]);

  const open = () => {
    if (isOpen) return;
    setActiveIndex(typed ? 0 : undefined);
    setOpen(true);
  };
  /** Closes the list and shows the selected item again. */
  const close = () => {
    setOpen(false);
    setDraft(undefined);
  };
  const choose = (item: Item) => {
    onChoose(keyOf(item));
    close();
  };
  /** Selects the only matching item, or none if the field was emptied. Any other text stays undecided. */
  const settle = () => {
    setOpen(false);
    if (typed === undefined) return;
    if (wanted === '') {
      if (value !== '') onChoose('');
      return close();
    }
    const fitting = match(searchable, wanted);
    const exact = fitting.filter(({ names }) => names.includes(wanted));
    const [only, ...others] = exact.length > 0 ? exact : fitting;
    if (only && others.length === 0) choose(only.item);
  };
  /** Selects the highlighted option. */
  const take = () => {
    if (activeIndex === undefined) return settle();
    // The displayed options are deferred and may not match the last key yet.
    const item = search === wanted ? active : match(searchable, wanted)[0]?.item;
    if (item !== undefined) choose(item);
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
      setActiveIndex(text ? 0 : undefined);
      setDraft({ text, over: value });
    },
    found,
    /** False while the options are those of an earlier text, unless a longer text cannot find more. */
    hasNoMatch: found.length === 0 && wanted.startsWith(search),
    end,
    /** The option that Enter and Tab select. */
    active,
    move: (steps: number) => {
      if (isOpen) setActiveIndex(Math.max(0, Math.min((activeIndex ?? -1) + steps, found.length - 1)));
      else open();
    },
    choose,
    take,
  };
}
