/*
 * Shows the categories in the shared RecordsScreen, which receives the list, the rights, the texts
 * and the render functions as props. The table and the details take the description from one
 * helper, so they share its fallback text. Before a deletion, a small component of its own counts
 * the products concerned.
 */
import { Shapes } from 'lucide-react';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { CategoryModal } from './CategoryModal.tsx';
import type { Category } from './catalogTypes.ts';

export default function CategoriesScreen() {
  const { t } = useTexts();
  // With `||`, an empty description gets the fallback text too, not only a missing one.
  const descriptionOf = ({ description }: Category) => description || t('fallback.noDescription');
  return (
    <RecordsScreen<Category>
      list={useList('/categories', { parameters: { sortBy: 'category_id' } })}
      idOf={category => category.category_id}
      icon={Shapes}
      rights={useRights('categories')}
      texts={{
        ...recordTexts(t, 'categories'),
        name: t('categories.categoryName'),
        add: t('categories.addCategory'),
        view: t('categories.viewCategory'),
        empty: t('categories.noCategories'),
        emptySearch: t('categories.noCategoriesSearch'),
        notFound: t('errorMessages.categoryNotFound'),
      }}
      columns={[{ title: t('categories.description'), cell: descriptionOf }]}
      detailsOf={category => [
        [t('fallback.categoryName'), category.name],
        [t('categories.description'), descriptionOf(category)],
        [t('fallback.company'), category.company?.name],
      ]}
      lossOf={({ category_id }) => <UncategorizedProducts category_id={category_id} />}
      editor={(category, close) => <CategoryModal id={category?.category_id} onClose={close} />}
    />
  );
}

/** Warning before a deletion: the number of products that would lose their category. */
function UncategorizedProducts({ category_id }: Pick<Category, 'category_id'>) {
  const { t } = useTexts();
  // Only the total matters here, so the page holds a single product: with 12 products in the
  // category, total is 12. While the total is unknown, or when it is 0, there is no warning.
  const { total } = useList('/products', { parameters: { category_id }, pageSize: 1 });
  return total ? t('categories.productsLeft', { count: total }) : null;
}
