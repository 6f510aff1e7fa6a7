import { foldText } from '../shell/values/foldText.ts';

interface ProductCodes {
  sku?: string | null;
  barcodes?: readonly (string | null)[] | undefined;
  presentations?: readonly { name: string; barcode?: string | null }[] | undefined;
}

/** The codes by which a scanner finds a product, normalized by `foldText`: its SKU and the barcodes of its presentations. */
export const codesOf = ({ sku, barcodes = [], presentations = [] }: ProductCodes): string[] =>
  [sku, ...barcodes, ...presentations.map(each => each.barcode)].flatMap(code =>
    code ? foldText(code) : [],
  );
