import { Package } from 'lucide-react';
import { Link } from 'react-router';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Empty } from '../../shell/ui/Signs.tsx';

/** Before anything can lie anywhere, the shop needs a product and a location. */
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
