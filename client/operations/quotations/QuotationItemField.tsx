/*
 * Lets the user choose the product or service of one quotation line and edit its description. The
 * choice does not change product_id alone: it rewrites the line in the form with the name and
 * price of the new item and detaches it from the stored line. A stored product that the list lacks
 * is offered as an extra option, so that the line keeps its name.
 */
import { useController, useWatch } from 'react-hook-form';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { codesOf, packageCodesOf } from '../../catalog/productCodes.ts';
import { PackagesNotice } from '../../catalog/products/PackagesNotice.tsx';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextField } from '../../shell/ui/Field.tsx';
import { cellLabelsOf } from '../../shell/ui/FieldTable.tsx';
import { SearchSelect } from '../../shell/ui/SearchSelect.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { isBlank, newFormLine, type QuotationFormLine, type QuotationFormReturn } from './quotationForm.ts';

interface QuotationItemFieldProps {
  form: QuotationFormReturn;
  index: number;
  /** Name of the line, for screen readers. */
  name: string;
  products: readonly ProductChoice[];
}

/** Product that can be selected. Of a product deleted from the catalog, only the name is known. */
type SelectableItem = Pick<ProductChoice, 'product_id' | 'name'> & Partial<ProductChoice>;

/**
 * The form holds product ids as text, so both sides of each comparison go through this conversion.
 */
const keyOf = ({ product_id }: SelectableItem) => String(product_id);

/** Fields for the product or service of a line, and for its description on the quotation. */
export function QuotationItemField({ form, index, name, products }: QuotationItemFieldProps) {
  const { t } = useTexts();
  const row = `items.${index}` as const;
  const line = useWatch({ control: form.control, name: row });
  const { stored } = line;
  const product = products.find(each => keyOf(each) === line.product_id);
  // Returns true for a valid line and the error text otherwise. A line with a deleted item fails
  // whatever else it contains. A blank line passes because saving drops it, while a line with only
  // a description fails for lack of a product.
  const check = (line: QuotationFormLine = newFormLine) => {
    if (line.stored?.is_gone) return t('quotations.gone');
    return line.product_id !== '' || isBlank(line) || t('quotations.itemNeeded');
  };
  // The rule ignores the field's own value and reads the line from the form values, because an
  // empty product is allowed or not depending on the other fields of the line.
  const { field, fieldState } = useController({
    control: form.control,
    name: `${row}.product_id`,
    rules: { validate: (_, { items }) => check(items[index]) },
  });
  // Runs only when the user chooses, after rendering has finished, and can therefore read
  // `missing`, which is declared further down.
  const choose = (product_id: string) => {
    // The same product keeps the agreed price, unless its presentation was deleted and has to be replaced.
    if (product_id === line.product_id && (missing || !stored?.is_gone)) return;
    // This is the newly chosen product; the outer variable of the same name still holds the
    // previous one.
    const product = products.find(each => keyOf(each) === product_id);
    const price = product?.selling_price;
    // Starts from the current values, so quantity, discount and tax survive the change. Clearing
    // `stored` matters for saving: otherwise the request would carry the presentation and cost
    // price of the previous product. If the new product has no numeric price, the typed one stays.
    const chosen = {
      ...form.getValues(row),
      product_id,
      stored: undefined,
      ...(product && { description: product.name }),
      ...(typeof price === 'number' && { unit_price: writeAmount(price) }),
    };
    // Before the first attempt to save, a choice does not trigger validation. After it, the line
    // is checked again at once, so that a solved error disappears.
    form.setValue(row, chosen, { shouldValidate: form.formState.isSubmitted });
  };
  // Set only while the line still belongs to its stored version and the list lacks that product.
  // Choosing another product clears `stored`, and with it this option.
  const missing = stored && !product && { product_id: stored.product_id, name: stored.product?.name ?? '' };
  // Translated once, not for each of thousands of products.
  const kinds = { product: t('quotations.product'), service: t('quotations.service') };
  // The notice on packages is left out for a line stored with a presentation, since its unit is
  // already settled.
  return (
    <>
      <SearchSelect<SelectableItem>
        {...cellLabelsOf(t('quotations.item'), name)}
        placeholder={t('quotations.chooseItem')}
        items={missing ? [missing, ...products] : products}
        keyOf={keyOf}
        textOf={({ item_type, name }) => (item_type ? `${kinds[item_type]} · ${name}` : name)}
        codesOf={codesOf}
        variantsOf={packageCodesOf}
        error={stored?.is_gone ? t('quotations.gone') : fieldState.error?.message}
        ref={field.ref}
        value={field.value}
        onChoose={choose}
      />
      <TextField
        {...cellLabelsOf(t('quotations.description'), name)}
        placeholder={t('quotations.description')}
        maxLength={500}
        after={<span>{unitOf(line, product, t)}</span>}
        {...form.register(`${row}.description`)}
      />
      {product && !stored?.presentation_id && <PackagesNotice product={product} />}
    </>
  );
}

/** Unit of the quantity. */
function unitOf({ stored }: QuotationFormLine, product: ProductChoice | undefined, t: Translate) {
  // The presentation comes before the unit of the product: a quantity of 2 on a line stored as
  // 'Box' means two boxes.
  if (stored?.presentation_name) return stored.presentation_name;
  if (!product) return undefined;
  if (product.item_type === 'service') return t('quotations.service');
  // An empty unit is skipped like a missing one, so the general word for a product comes last.
  return product.unit || product.inventoryUnit?.symbol || t('quotations.product');
}
