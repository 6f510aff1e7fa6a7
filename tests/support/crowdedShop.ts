import { Category } from '../../server/model/catalog/category.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { roundMoney } from '../../shared/amounts.ts';
import { aColleague, anOwner, type Reply } from './server.ts';

const PRODUCTS: readonly [name: string, price: number, stock: number][] = [
  ['Aguardiente del valle sin azúcar, botella de 750 ml', 100_572_000, 9000],
  ['Aguardiente del valle sin azúcar, media botella de 375 ml', 48_500, 12],
  ['Aguardiente del valle sin azúcar, garrafa de 1750 ml', 112_900, 0],
  ['Desoxirribonucleoproteinasaantitromboica 40 mg', 1_234_567.89, 4],
  ['Arroz', 3200, 150_000],
  ['Café tostado y molido de la Sierra Nevada de Santa Marta, libra', 28_900, 7],
];
const METHODS = [
  ['Efectivo', 'CASH'],
  ['Tarjeta débito y crédito', 'CARD'],
  ['Nequi', 'OTHER'],
  ['Daviplata', 'OTHER'],
  ['Transferencia Bancolombia', 'OTHER'],
  ['Bono de regalo de la tienda', 'OTHER'],
] as const;

/** Returns the data of a successful response, and throws otherwise: missing records would make the layout tests pass. */
function requireSuccess({ status, body }: Reply) {
  if (status >= 300) throw new Error(`Refused with ${status}: ${body.message}`);
  return body.data;
}

/** Worst case for the layout: long names, six payment methods, sums of hundreds of millions, and rows in every list. */
export async function aCrowdedShop() {
  const owner = await anOwner({
    full_name: 'María Alejandra Villavicencio de la Hoz',
    company_name: 'Distribuidora de Licores y Abarrotes La Esperanza del Valle',
  });
  const { company_id } = owner.user;
  const address = 'Carrera 45 # 13-20, local 102, Centro Comercial Los Comuneros, Bucaramanga';
  const phone = '+57 607 555 12 12';
  const aPlace = async (name: string) =>
    (await Location.create({ company_id, name, address, phone })).location_id;
  const location_id = await aPlace('Sede principal del Centro Comercial Los Comuneros');
  const storeRoom = await aPlace('Bodega de la Zona Industrial');
  const keys: number[] = [];
  for (const [name, type] of METHODS) {
    keys.push((await PaymentMethod.create({ company_id, name, type })).payment_method_id);
  }
  const [cash = 0, card = 0] = keys;
  const { category_id } = await Category.create({
    ...{ company_id, name: 'Licores, vinos y cervezas nacionales e importadas' },
    description: 'Todo lo que se vende solo a mayores de edad y con cuidado',
  });
  const person = {
    ...{ name: 'Comercializadora Hermanos Villavicencio de la Hoz y Compañía', phone, address },
    ...{
      contact_name: 'María Alejandra Villavicencio',
      email: 'contabilidad.proveedores@villavicencio.example',
    },
  };
  const { client_id } = requireSuccess(await owner.post('/api/clients', person));
  requireSuccess(await owner.post('/api/suppliers', person));
  await aColleague(owner, 'manager', { full_name: 'Juan Sebastián Rodríguez Montealegre' });

  const products: number[] = [];
  for (const [name, selling_price, quantity] of PRODUCTS) {
    const sku = `LIC-VALLE-2026-${products.length + 1}`;
    const goods = { name, sku, selling_price, cost_price: roundMoney(selling_price * 0.7), category_id };
    const { product_id } = requireSuccess(await owner.post('/api/products', goods));
    await Inventory.createMany([
      { product_id, location_id, quantity },
      { product_id, location_id: storeRoom, quantity: 3 },
    ]);
    products.push(product_id);
  }
  const [bottle = 0, half = 0] = products;
  requireSuccess(
    await owner.post('/api/stockMovements', {
      ...{ product_id: bottle, location_id, quantity: 1234.5, movement_type: 'OUT' },
      ...{ reference_type: 'ADJUSTMENT', lot_number: 'LOTE-2026-000123' },
      description: 'Se rompieron al bajarlas del camión, lo vieron Juan Sebastián y el conductor',
    }),
  );
  const terminals: number[] = [];
  for (const terminal_name of ['Caja rápida de la entrada principal', 'Barra', 'Caja de la bodega']) {
    const registers = [{ name: 'Cajón de la entrada', payment_method_ids: keys }];
    const terminal = { location_id, terminal_name, registers };
    terminals.push(requireSuccess(await owner.post('/api/pos-cash/terminals', terminal)).terminal_id);
  }
  const [terminal_id = 0, other = 0] = terminals;
  for (const each of [terminal_id, other]) {
    const opening = [{ payment_method_id: cash, opening_amount: 150_000_000 }];
    requireSuccess(await owner.post('/api/pos-cash/sessions/open', { terminal_id: each, methods: opening }));
    requireSuccess(
      await owner.post('/api/pos-cash/operational-cycles/open', {
        ...{ terminal_id: each, opening_base_amount: 150_000_000 },
      }),
    );
  }
  const sell = async (quantity: number, more: object) => {
    const saleItems = [
      { product_id: bottle, quantity, unit_price: 100_572_000 },
      { product_id: half, quantity: 1, unit_price: 48_500 },
    ];
    const total = quantity * 100_572_000 + 48_500;
    const payments = [
      { payment_method_id: cash, amount: 48_500 },
      { payment_method_id: card, amount: total - 48_500 },
    ];
    const sale = { location_id, terminal_id, client_id, saleItems, payments, ...more };
    return requireSuccess(await owner.post('/api/pos-cash/sales', sale)).sale;
  };
  const { sale_id } = await sell(2, {});
  for (const quantity of [1, 3]) await sell(quantity, { payment_status: 'PENDING', payments: [] });
  requireSuccess(
    await owner.post('/api/pos-cash/fund-movements', {
      ...{ amount: 12_345_678, category_code: 'rent', payment_method_id: card, terminal_id },
      description: 'Arriendo de la sede principal, diciembre y enero, con administración',
    }),
  );
  requireSuccess(
    await owner.post('/api/quotations', {
      ...{ client_id, status: 'sent', valid_until: '2030-03-10', notes: person.name },
      items: products.map(product_id => ({ product_id, quantity: 12 })),
    }),
  );
  return { owner, products, terminal_id, sale_id };
}

export type CrowdedShop = Awaited<ReturnType<typeof aCrowdedShop>>;
