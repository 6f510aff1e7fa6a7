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
  /** Codes of variants of an item, such as a box of it. The whole code finds the item and shows the text beside it. */
  variantsOf?: (item: Item) => readonly Variant[];
  /** Key of the selected item; empty if there is none. */
  value: string;
  onChoose: (key: string) => void;
}

interface Variant {
  /** Normalized by `foldText`. */
  code: string;
  text: string;
}

interface Found<Item> {
  item: Item;
  /** The displayed text and the codes. */
  names: readonly string[];
  words: string;
  /** Variants whose code is not that of the item itself. */
  variants: readonly Variant[];
}

function match<Item>(among: readonly Found<Item>[], search: string) {
  const wanted = search.split(/\s+/);
  const found = among.filter(
    option => variantTextOf(option, search) || wanted.every(word => option.words.includes(word)),
  );
  const variantsFirst = exactMatchesFirst(found, search, each => each.variants.map(({ code }) => code));
  return exactMatchesFirst(variantsFirst, search, ({ names }) => names);
}

/** Text of the variant with exactly the searched code. */
const variantTextOf = ({ variants }: Found<unknown>, search: string) =>
  variants.find(({ code }) => code === search)?.text;

/** State of a combobox that searches items by words. */
export function useSearchSelect<Item>(options: SearchSelectOptions<Item>) {
  const { items, keyOf, textOf, codesOf, variantsOf, value, onChoose } = options;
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
        const variants = variantsOf?.(item).filter(({ code }) => !names.includes(code)) ?? [];
        return { item, names, words: names.join(' '), variants };
      }),
    [isOpen, items],
  );
  const matching = useMemo(() => match(searchable, search), [searchable, search]);
  const { drawn: found = [], end } = useInfiniteScroll(matching, { search });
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
  /**
   * Selects the only matching item, or none if the field was emptied. Any other text stays undecided, and so does the code
   * of a variant: the user would count boxes where the form counts pieces.
   */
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
    if (only && others.length === 0 && !variantTextOf(only, wanted)) choose(only.item);
  };
  /** Selects the highlighted option. If it was found by a variant, a scanner does not: the user reads it first. */
  const take = ({ isByHand = false } = {}) => {
    if (activeIndex === undefined) return settle();
    // The displayed options are deferred and may not match the last key yet.
    const option = search === wanted ? active : match(searchable, wanted)[0];
    if (option && (isByHand || !variantTextOf(option, wanted))) choose(option.item);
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
    found: found.map(option => ({ ...option, variantText: variantTextOf(option, search) })),
    /** False while the options are those of an earlier text, unless the present one extends it: that rarely finds more. */
    hasNoMatch: found.length === 0 && wanted.startsWith(search),
    end,
    /** The option that Enter and Tab select. */
    active: active?.item,
    move: (steps: number) => {
      if (isOpen) setActiveIndex(Math.max(0, Math.min((activeIndex ?? -1) + steps, found.length - 1)));
      else open();
    },
    choose,
    take,
  };
}
