import { roundMoney } from '../../../server/utils/amounts.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import { type CartLine, isServiceLine, lineInventoryUnits, lineStockLimit } from '../bill/cart.ts';

/** Names what keeps an account from being charged, and who can help. */
export function Unsellable({ line, mayDecrease }: { line: CartLine; mayDecrease: boolean }) {
  const { t } = useTexts();
  const isGone = isServiceLine(line);
  const figures = {
    product: line.product.name,
    needed: roundMoney(lineInventoryUnits(line)),
    limit: roundMoney(lineStockLimit(line) ?? 0),
  };
  return (
    <Notice tone="warn">
      {t(isGone ? 'sale.isGone' : 'sale.shortage', figures)}{' '}
      {!isGone && !mayDecrease && t('sale.askToRemove')}
    </Notice>
  );
}
