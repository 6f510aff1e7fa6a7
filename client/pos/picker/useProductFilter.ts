import { useDeferredValue, useMemo, useRef, useState } from 'react';
import { useDrawnRows } from '../../shell/ui/useDrawnRows.tsx';
import { plainText } from '../../shell/values/plainText.ts';
import { useShelf } from './shelf.ts';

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
  const { drawn, end } = useDrawnRows(found, { search: `${category}\n${text}` });
  return {
    shelf,
    list,
    search: { typed, type: fromTheTop(type) },
    isNarrowed: text !== '' || category !== '',
    ...{ categories, category, choose: fromTheTop(choose) },
    found: drawn,
    end,
  };
}
