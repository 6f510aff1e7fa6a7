import { useDeferredValue, useMemo, useRef, useState } from 'react';
import { plainText } from '../../shell/values/plainText.ts';
import { useShelf } from './shelf.ts';

/** Only what somebody looks at is drawn: a large shop has thousands of products. */
const BATCH = 60;

/** The products of a place as somebody looks through them: by a word, by a category, further and further down. */
export function useProductFilter(locationId: number | null | undefined) {
  const shelf = useShelf(locationId);
  const [typed, type] = useState('');
  const [category, choose] = useState('');
  const text = useDeferredValue(plainText(typed));
  const categories = useMemo(() => {
    const names = shelf.data?.map(product => product.category?.name ?? '') ?? [];
    return [...new Set(names)].filter(Boolean).sort((a, b) => a.localeCompare(b));
  }, [shelf.data]);
  const found = useMemo(
    () =>
      shelf.data?.filter(
        product => product.words.includes(text) && (!category || product.category?.name === category),
      ),
    [shelf.data, text, category],
  );

  // Another search begins at the top.
  const list = useRef<HTMLDivElement>(null);
  const fromTheTop = (set: (value: string) => void) => (value: string) => {
    list.current?.scrollTo(0, 0);
    set(value);
  };
  const filters = `${category}\n${text}`;
  const [drawn, setDrawn] = useState({ filters, count: BATCH });
  const count = drawn.filters === filters ? drawn.count : BATCH;
  return {
    shelf,
    list,
    search: { typed, type: fromTheTop(type) },
    isNarrowed: text !== '' || category !== '',
    ...{ categories, category, choose: fromTheTop(choose) },
    found: found?.slice(0, count),
    drawMore: found && found.length > count ? () => setDrawn({ filters, count: count + BATCH }) : undefined,
  };
}
