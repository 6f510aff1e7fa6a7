import { Package } from 'lucide-react';
import { Link } from 'react-router';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Empty } from '../../shell/ui/Signs.tsx';

/** Empty state of the stock lists. It leads to products and locations, because stock needs one of each. */
export function NoStock() {
  const { t } = useTexts();
  return (
    <Empty
      icon={Package}
      title={t('inventoryOverview.noInventory')}
      action={
        <>
          <Link className="button" to="/products">
            {t('navigation.products')}
          </Link>
          <Link className="button" to="/locations">
            {t('navigation.locations')}
          </Link>
        </>
      }
    >
      {t('inventoryOverview.emptyNote')}
    </Empty>
  );
}
