import { Boxes, Package, Ruler } from 'lucide-react';
import { useState } from 'react';
import { Link } from 'react-router';
import { QueryFilterButton, QueryFilterChips } from '../../shell/filter/QueryFilterButton.tsx';
import { useQueryFilter } from '../../shell/filter/useQueryFilter.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { useList } from '../../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../../shell/records/RecordsScreen.tsx';
import { useUnitPrice } from '../../shell/session/companySettings.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import type { Product } from '../catalogTypes.ts';
import { allCodesOf } from '../productCodes.ts';
import { CatalogFigures } from './CatalogFigures.tsx';
import { toneOf, useExpiries } from './expiries.ts';
import { ProductModal } from './ProductModal.tsx';
import { ProductPicture } from './ProductPicture.tsx';
import { ProductPresentationsModal } from './ProductPresentationsModal.tsx';
import { isFound, isService, productFilterFields, unitLabelOf } from './productFilter.ts';
import { useProductColumns } from './useProductColumns.tsx';
import './products.css';

const PATH = '/products';
const KINDS = ['all', 'product', 'service'] as const;
type Kind = (typeof KINDS)[number];

export default function ProductsScreen() {
  const { t } = useTexts();
  const writePrice = useUnitPrice();
  const rights = useRights('products');
  const mayPresent = useRights('productPresentations').update;
  const { data: expiries } = useExpiries();
  const [kind, setKind] = useState<Kind>('all');
  const [presented, setPresented] = useState<Product>();
  const catalog = useCatalog(kind);
  const filter = useQueryFilter(productFilterFields(t), catalog);
  const list = useList<Product>(PATH, {
    parameters: { sortBy: 'product_id', item_type: kind === 'all' ? undefined : kind },
    localRows: filter.filteredRows && { ...filter.filteredRows, isFound, codesOf: allCodesOf },
  });

  const priceOf = (price: number | null) => (price === null ? t('fallback.notSet') : writePrice(price));

  return (
    <>
      <CatalogFigures catalog={catalog} filtered={filter.filteredRows && list.total} />
      <RecordsScreen<Product>
        list={list}
        hasSizes
        idOf={product => product.product_id}
        icon={Package}
        texts={{
          ...recordTexts(t, 'products'),
          name: t('products.productName'),
          add: t('products.addProduct'),
          view: t('products.viewProduct'),
          empty: t('products.noProducts'),
          notFound: t('errorMessages.productNotFound'),
        }}
        rights={rights}
        moreActions={product =>
          // A service is sold at its own price.
          mayPresent && !isService(product)
            ? [{ icon: Boxes, label: t('presentations.action'), onChoose: () => setPresented(product) }]
            : []
        }
        links={
          <Link className="button" to="/measurement-units" title={t('navigation.measurementUnits')}>
            <Ruler aria-hidden />
            <span className="word">{t('navigation.measurementUnits')}</span>
          </Link>
        }
        tools={
          <>
            <QueryFilterButton filter={filter} title={t('products.filters')} />
            <RadioGroup
              label={t('products.kind')}
              value={kind}
              onChoose={setKind}
              options={KINDS.map(value => ({ value, text: t(`products.kinds.${value}`) }))}
            />
            <QueryFilterChips filter={filter} />
          </>
        }
        pictureOf={product => <ProductPicture product={product} />}
        markOf={product => <Badge>{t(isService(product) ? 'products.service' : 'products.product')}</Badge>}
        toneOf={({ product_id }) => {
          const lot = expiries?.get(product_id);
          return lot && lot.status !== 'ok' ? toneOf(lot) : undefined;
        }}
        columns={useProductColumns()}
        detailsOf={product => [
          [t('fallback.productName'), product.name],
          [t('products.sku'), product.sku || t('products.noSku')],
          [t('products.category'), product.category?.name ?? t('products.noCategory')],
          [t('products.description'), product.description || t('fallback.noDescription')],
          [t('products.unit'), unitLabelOf(product) || t('fallback.notSet')],
          [t('products.costPrice'), priceOf(product.cost_price)],
          [t('products.sellingPrice'), priceOf(product.selling_price)],
          [t('fallback.company'), product.company?.name],
        ]}
        editor={(product, close) => <ProductModal id={product?.product_id} onClose={close} />}
      />
      {presented && (
        <ProductPresentationsModal
          id={presented.product_id}
          name={presented.name}
          onClose={() => setPresented(undefined)}
        />
      )}
    </>
  );
}

/** The whole catalog or one kind of it, for key figures and filters: a page of the server's list is not enough. */
function useCatalog(kind: Kind) {
  const all = useChoices<Product>(PATH);
  return {
    ...all,
    data: all.data?.filter(product => kind === 'all' || isService(product) === (kind === 'service')),
  };
}
