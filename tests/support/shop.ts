import { Client } from '../../server/model/catalog/client.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { anOwner, type Person, type Reply } from './server.ts';

interface Goods {
  name?: string;
  stock?: number;
  price?: number;
  cost?: number;
}

interface Beginning {
  products?: Goods[];
  /** Owner of an existing company; a new company is registered by default. */
  owner?: Person;
}

/** A company with one location, two payment methods, one client and some products in stock. */
export interface Shop {
  owner: Person;
  company_id: number;
  location_id: number;
  cash: number;
  card: number;
  client_id: number;
  products: number[];
  stockOf(product: number): Promise<number>;
}

/** Creates a shop without a terminal. Products have defaults: 10 in stock, price 1000, cost 600. */
export async function aShop({ products = [{}], ...people }: Beginning = {}): Promise<Shop> {
  const owner = people.owner ?? (await anOwner());
  const { company_id } = owner.user;
  const { location_id } = await Location.create({ company_id, name: 'Counter' });
  const cash = await PaymentMethod.create({ company_id, name: 'Efectivo', type: 'CASH' });
  const card = await PaymentMethod.create({ company_id, name: 'Tarjeta', type: 'CARD' });
  const client = await Client.create({ company_id, name: 'Doña Rosa' });
  const keys: number[] = [];
  for (const { name = 'Arroz', stock = 10, price = 1000, cost = 600 } of products) {
    const goods = { company_id, name, selling_price: price, cost_price: cost };
    const { product_id } = await Product.create(goods);
    await Inventory.create({ product_id, location_id, quantity: stock });
    keys.push(product_id);
  }
  return {
    owner,
    company_id,
    location_id,
    cash: cash.payment_method_id,
    card: card.payment_method_id,
    client_id: client.client_id,
    products: keys,
    async stockOf(product_id) {
      const row = await Inventory.findOne({ where: { product_id, location_id } });
      return row?.quantity ?? 0;
    },
  };
}

/** A shop with a terminal whose register session is open, so that it can sell. */
export interface OpenShop extends Shop {
  terminal_id: number;
  session_id: number;
  /** Sells at the terminal for cash, at the product's price. `more` adds to the request or replaces parts of it. */
  sell(product: number, quantity: number, more?: object): Promise<Reply>;
  /** Sells on credit, by default to the client of the shop; `null` sells without a client. */
  lend(product: number, quantity: number, client?: number | null): Promise<LentSale>;
}

interface LentSale {
  sale_id: number;
  invoice_number: string;
}

/** Creates a shop with a terminal and opens its register with 50,000 in cash. */
export async function anOpenShop(details: { products?: Goods[] } = {}): Promise<OpenShop> {
  const shop = await aShop(details);
  const { owner, location_id, cash, card, client_id } = shop;
  const terminal = await owner.post('/api/pos-cash/terminals', {
    location_id,
    terminal_name: 'Caja 1',
    registers: [{ name: 'Cajón', payment_method_ids: [cash, card] }],
  });
  const { terminal_id } = terminal.body.data;
  const opening = await owner.post('/api/pos-cash/sessions/open', {
    terminal_id,
    methods: [{ payment_method_id: cash, opening_amount: 50_000 }],
  });
  const sell = async (product_id: number, quantity: number, more = {}) => {
    const { selling_price } = (await Product.findByKey(product_id)) ?? {};
    const unit_price = selling_price ?? 0;
    return owner.post('/api/pos-cash/sales', {
      location_id,
      terminal_id,
      payment_method_id: cash,
      total_amount: quantity * unit_price,
      saleItems: [{ product_id, quantity, unit_price }],
      ...more,
    });
  };
  return {
    ...shop,
    terminal_id,
    session_id: opening.body.data.session.session_id,
    sell,
    async lend(product, quantity, client = client_id) {
      const credit = { payment_status: 'PENDING', payment_method_id: undefined, client_id: client };
      return (await sell(product, quantity, credit)).body.data.sale;
    },
  };
}
