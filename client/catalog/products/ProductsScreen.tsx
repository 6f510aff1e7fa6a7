import { Boxes, Package, Wrench } from 'lucide-react';
import { useState } from 'react';
import { useSettings } from '../shell/companySettings.ts';
import { pictureAddress } from '../shell/device.ts';
import { formatDisplayDate, formatMoney } from '../shell/formatting.ts';
import { RecordsScreen } from '../shell/RecordsScreen.tsx';
import type { Product } from '../shell/records.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Choice } from '../shell/ui/Choices.tsx';
import type { Column } from '../shell/ui/DataTable.tsx';
import { DetailsDialog } from '../shell/ui/DetailsDialog.tsx';
import { Badge } from '../shell/ui/Signs.tsx';
import { CatalogFigures } from './CatalogFigures.tsx';
import { type Lot, useExpiries } from './expiries.ts';
import { ProductModal } from './ProductModal.tsx';
import { ProductPresentationsModal } from './ProductPresentationsModal.tsx';

const KINDS = ['all', 'product', 'service'] as const;

export default function ProductsScreen() {
  const { t } = useTexts();
  const { currency } = useSettings();
  const [kind, setKind] = useState<(typeof KINDS)[number]>('all');
  const [presented, setPresented] = useState<Product>();
  const rights = useRights('products');
  const expiries = useExpiries();
  const kindOf = ({ item_type }: Product) =>
    t(item_type === 'service' ? 'products.service' : 'products.product');
  const unitOf = ({ item_type, inventoryUnit, unit }: Product) => {
    if (item_type === 'service') return t('products.service');
    return inventoryUnit
      ? `${inventoryUnit.name} (${inventoryUnit.symbol})`
      : unit || t('common.notAvailable');
  };

  const columns: Column<Product>[] = [
    {
      title: t('products.productName'),
      place: 'item-cell',
      cell: product => (
        <div className="item">
          <ProductPicture product={product} />
          <div>
            <strong>{product.name}</strong>
            <p className="note">
              <Badge>{kindOf(product)}</Badge> ID: #{product.product_id}
            </p>
          </div>
        </div>
      ),
    },
    {
      title: t('products.sku'),
      isSpare: true,
      cell: ({ sku }) => <span className="code">{sku || t('products.noSku')}</span>,
    },
    { title: t('products.category'), cell: ({ category }) => category?.name ?? t('products.noCategory') },
    { title: t('products.unit'), isSpare: true, cell: unitOf },
    {
      title: t('products.costPrice'),
      isAmount: true,
      cell: ({ cost_price }) => formatMoney(cost_price ?? 0, currency),
    },
    {
      title: t('products.sellingPrice'),
      isAmount: true,
      place: 'figure',
      cell: ({ selling_price }) => formatMoney(selling_price ?? 0, currency),
    },
    {
      title: t('products.expiry'),
      place: 'detail',
      cell: ({ product_id, item_type }) => (
        <Expiry isService={item_type === 'service'} lot={expiries.get(product_id)} />
      ),
    },
  ];

  return (
    <>
      <CatalogFigures lots={[...expiries.values()]} />
      <RecordsScreen<Product>
        path="/products"
        idOf={product => product.product_id}
        sortBy="product_id"
        hasSizes
        icon={Package}
        rights={rights}
        moreActions={product =>
          rights.update
            ? [{ icon: Boxes, label: t('presentations.action'), onChoose: () => setPresented(product) }]
            : []
        }
        filters={{ item_type: kind === 'all' ? undefined : kind }}
        tools={
          <Choice
            label={t('products.kind')}
            value={kind}
            onChoose={setKind}
            options={KINDS.map(value => ({ value, text: t(`products.kinds.${value}`) }))}
          />
        }
        columns={columns}
        texts={{
          title: t('products.title'),
          noun: t('navigation.products'),
          search: t('products.searchPlaceholder'),
          add: t('products.addProduct'),
          empty: t('products.noProducts'),
          emptyNote: t('products.emptyNote'),
          remove: t('products.deleteProduct'),
          removeNote: name => t('products.deleteConfirmDesc', { name }),
          removed: t('products.deleteSuccess'),
        }}
        editor={(product, close) => <ProductModal id={product?.product_id} onClose={close} />}
        viewer={(product, close) => (
          <DetailsDialog
            title={t('products.viewProduct')}
            onClose={close}
            details={[
              [t('products.productName'), product.name],
              [t('products.sku'), product.sku || t('products.noSku')],
              [t('products.category'), product.category?.name ?? t('products.noCategory')],
              [t('products.description'), product.description || t('products.noDescription')],
              [t('products.unit'), unitOf(product)],
              [t('products.costPrice'), formatMoney(product.cost_price, currency)],
              [t('products.sellingPrice'), formatMoney(product.selling_price, currency)],
            ]}
          >
            <ProductPicture product={product} />
          </DetailsDialog>
        )}
      />
      {presented && <ProductPresentationsModal product={presented} onClose={() => setPresented(undefined)} />}
    </>
  );
}

export function ProductPicture({ product }: { product: Pick<Product, 'image' | 'item_type'> }) {
  const [isMissing, setMissing] = useState(false);
  const address = pictureAddress(product.image);
  if (address && !isMissing) {
    return <img className="picture" src={address} alt="" loading="lazy" onError={() => setMissing(true)} />;
  }
  const Icon = product.item_type === 'service' ? Wrench : Package;
  return (
    <span className="picture">
      <Icon aria-hidden />
    </span>
  );
}

const TONES = { expired: 'bad', critical: 'bad', warning: 'warn', ok: 'good' } as const;

function Expiry({ isService, lot }: { isService: boolean; lot: Lot | undefined }) {
  const { t } = useTexts();
  const { dateFormat } = useSettings();
  if (isService) return t('products.neverExpires');
  if (!lot) return t('products.noDate');
  const days = lot.days_until_expiration;
  const when =
    days < 0
      ? t('products.daysAgo', { count: -days })
      : days === 0
        ? t('products.today')
        : t('products.inDays', { count: days });
  return (
    <>
      <Badge tone={TONES[lot.status]}>{t(`products.expiries.${lot.status}`)}</Badge>
      <p className="small-print">
        {formatDisplayDate(lot.expiration_date, dateFormat)} · {when}
      </p>
    </>
  );
}
