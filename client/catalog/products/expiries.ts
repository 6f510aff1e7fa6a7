import { useQuery } from '@tanstack/react-query';
import { request } from '../../shell/session/api.ts';
import type { Translate } from '../../shell/texts/translator.ts';

/** Goods that arrived together and expire on the same day. */
export interface Lot {
  product_id: number;
  status: 'expired' | 'critical' | 'warning' | 'ok';
  days_until_expiration: number;
  expiration_date: string;
  lot_number: string | null;
}

/** The next lot to expire of each product. The period of a hundred years includes every date that a user enters. */
export const useExpiries = () =>
  useQuery({
    queryKey: ['/stockMovements', 'expiring'],
    queryFn: async () => {
      const { data } = await request<Lot[]>('/stockMovements/expiring/by-product?days=36500');
      return new Map(data.map(lot => [lot.product_id, lot]));
    },
  });

const TONES = { expired: 'bad', critical: 'bad', warning: 'warn', ok: 'good' } as const;

export const toneOf = ({ status }: Lot) => TONES[status];

/** Days until the expiry as text, e.g. "tomorrow". */
export function formatDaysLeft(days: number, t: Translate): string {
  if (days < 0) return t('products.daysAgo', { count: -days });
  if (days === 0) return t('products.today');
  return days === 1 ? t('products.tomorrow') : t('products.inDays', { count: days });
}
