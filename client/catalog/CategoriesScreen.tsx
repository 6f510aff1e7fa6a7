import { Shapes } from 'lucide-react';
import { RecordsScreen } from '../shell/RecordsScreen.tsx';
import type { Category } from '../shell/records.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { DetailsDialog } from '../shell/ui/DetailsDialog.tsx';
import { CategoryModal } from './CategoryModal.tsx';

export default function CategoriesScreen() {
  const { t } = useTexts();
  const descriptionOf = ({ description }: Category) => description || t('products.noDescription');
  return (
    <RecordsScreen<Category>
      path="/categories"
      idOf={category => category.category_id}
      sortBy="category_id"
      icon={Shapes}
      rights={useRights('categories')}
      shownIn={['/products']}
      columns={[
        {
          title: t('modals.category.categoryName'),
          place: 'item-cell',
          cell: ({ name }) => <strong>{name}</strong>,
        },
        { title: t('products.description'), cell: descriptionOf },
      ]}
      texts={{
        title: t('categories.title'),
        noun: t('navigation.categories'),
        search: t('categories.searchPlaceholder'),
        add: t('modals.category.titleAdd'),
        empty: t('categories.none'),
        emptyNote: t('categories.emptyNote'),
        remove: t('categories.deleteConfirmTitle'),
        removeNote: name => t('products.deleteConfirmDesc', { name }),
        removed: t('categories.deleteSuccess'),
      }}
      editor={(category, close) => <CategoryModal id={category?.category_id} onClose={close} />}
      viewer={(category, close) => (
        <DetailsDialog
          title={category.name}
          onClose={close}
          details={[[t('products.description'), descriptionOf(category)]]}
        />
      )}
    />
  );
}
