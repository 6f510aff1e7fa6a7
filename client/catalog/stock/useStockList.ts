import { useMemo, useState } from 'react';
import { type QueryState, useList } from '../../shell/records/lists.ts';
import { exactMatchesFirst } from '../../shell/values/exactMatchesFirst.ts';
import { STOCK_PATH } from './availableStock.ts';
import type { StockRow } from './stockGrid.ts';

/** Paged stock list with a search by product and one by location. `narrowedBy` holds the other filters of the rows. */
export function useStockList(rows: QueryState<StockRow[]>, narrowedBy: readonly unknown[] = []) {
  const [product, searchProduct] = useState('');
  const [location, searchLocation] = useState('');
  const found = useMemo(() => {
    const matching = rows.data?.filter(
      row => row.product.searchText.includes(product) && row.location.searchText.includes(location),
    );
    return matching && exactMatchesFirst(matching, product, row => row.product.codes);
  }, [rows.data, product, location]);
  const narrowing = [product, location, ...narrowedBy];
  const list = useList<StockRow>(STOCK_PATH, { localRows: { ...rows, data: found, narrowedBy: narrowing } });
  return { ...list, searchProduct, searchLocation, found, isNarrowed: narrowing.some(Boolean) };
}
