import { expect, test } from 'vitest';
import { rightsForSaleChange } from '../../server/services/sales/saleChangeRights.ts';

const rice = {
  product_id: 1,
  quantity: 3,
  unit_price: 1000,
  discount: 0,
  presentation_equivalence_units: null,
};
/** A paid sale of three units of rice. */
const sale = {
  ...{ location_id: 1, terminal_id: 1, client_id: 7, status: 'COMPLETED', payment_status: 'PAID' },
  ...{
    sale_date: '2026-03-10 10:00:00',
    total_amount: 3000,
    saleItems: [rice],
    payments: [{ amount: 3000 }],
  },
};
type Sale = Parameters<typeof rightsForSaleChange>[0];

const lent = { payment_status: 'PENDING', status: 'PENDING', payments: [] };
const partPaid = { ...lent, payments: [{ amount: 500 }] };
const more = { saleItems: [{ ...rice, quantity: 4 }], total_amount: 4000 };
const fewer = { saleItems: [{ ...rice, quantity: 2 }], total_amount: 2000 };

const [TAKE, LEND] = ['cart.quantity.decrease', 'sale.credit.create'];
const CANCEL = 'Only administrators can cancel POS sales';
const REWRITE = 'Only administrators can change the date, the debtor or the received money of a sale';

test.each<[what: string, before: Partial<Sale>, change: Partial<Sale>, rights: string[]]>([
  ['is unchanged', {}, {}, []],
  ['has more goods and money', {}, { ...more, payments: [{ amount: 4000 }] }, []],
  ['has more goods on credit', {}, { ...more, ...lent, payments: [{ amount: 3000 }] }, [LEND]],
  ['has fewer goods', {}, { ...fewer, payments: [{ amount: 2000 }] }, [TAKE]],
  ['has fewer goods and still less money', {}, { ...fewer, ...lent }, [TAKE, LEND, REWRITE]],
  ['has another terminal', {}, { terminal_id: 2 }, [TAKE]],
  ['is of another day', {}, { sale_date: '2026-03-09 10:00:00' }, [REWRITE]],
  ['is cancelled', {}, { status: 'CANCELLED' }, [CANCEL]],
  ['is a debt that is paid', lent, {}, []],
  ['is a debt at another terminal', lent, { ...lent, terminal_id: 2 }, [TAKE, LEND]],
  ['is the debt of another client', lent, { ...lent, client_id: 8 }, [LEND, REWRITE]],
  ['is a part-paid debt with more goods', partPaid, { ...partPaid, ...more }, [LEND]],
  ['is restored for another day', { status: 'CANCELLED' }, { payments: [] }, [REWRITE]],
])('a saved sale that %s afterwards needs the matching rights', (_, before, change, rights) => {
  expect(rightsForSaleChange({ ...sale, ...before }, { ...sale, ...change }, 'COP')).toEqual(rights);
});

test('a debt that has received money may only grow and be paid', () => {
  const refused = () =>
    rightsForSaleChange({ ...sale, ...partPaid }, { ...sale, ...partPaid, ...fewer }, 'COP');
  expect(refused).toThrow('Esta cuenta fiada ya tiene abonos');
});
