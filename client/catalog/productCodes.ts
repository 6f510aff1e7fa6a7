import { foldText } from '../shell/values/foldText.ts';

interface ProductCodes {
  sku?: string | null;
  barcodes?: readonly (string | null)[] | undefined;
  presentations?: readonly { name: string; barcode?: string | null }[] | undefined;
}

/** The texts in which lists on the device search for a product: name, SKU and barcodes. */
export const searchedTextsOf = ({ name, sku, barcodes = [] }: ProductCodes & { name: string }) => [
  name,
  sku,
  ...barcodes,
];

/** The codes by which a scanner finds a product, normalized by `foldText`: its SKU and the barcodes of its presentations. */
export const codesOf = ({ sku, barcodes = [], presentations = [] }: ProductCodes): string[] =>
  [sku, ...barcodes, ...presentations.map(each => each.barcode)].flatMap(code =>
    code ? foldText(code) : [],
  );
