// Records as the server tells them, as far as the screens read them.

export type PaymentMethodType = 'CASH' | 'CARD' | 'UPI' | 'GPAY' | 'OTHER';

export interface PaymentMethod {
  payment_method_id: number;
  name: string;
  type: PaymentMethodType;
  is_active: boolean;
  company?: { name: string } | null;
}

/** What the server tells of a single record besides its own fields. */
interface Stored {
  company?: { name: string } | null;
  created_at?: string;
  updated_at?: string;
}

export interface Location extends Stored {
  location_id: number;
  name: string;
  address: string | null;
  phone?: string | null;
}

export interface Register {
  register_id?: number;
  name: string;
  code: string;
  status: 'ACTIVE' | 'INACTIVE';
  payment_method_ids: number[];
  payment_methods?: Pick<PaymentMethod, 'payment_method_id' | 'name' | 'type'>[];
}

export interface Terminal {
  terminal_id: number;
  terminal_name: string;
  status: 'ACTIVE' | 'INACTIVE';
  location_id: number;
  location: { location_id: number; name: string; address: string | null } | null;
  registers: Register[];
}

export interface MeasurementUnit {
  unit_id: number;
  code?: string;
  name: string;
  symbol: string;
  family: string;
  allows_decimals: boolean;
  /** How many decimals a quantity has. */
  precision: number;
  quantity_step: number;
  is_active: boolean;
}

export interface Product {
  product_id: number;
  name: string;
  item_type: 'product' | 'service' | null;
  sku: string | null;
  description: string | null;
  category_id: number | null;
  inventory_unit_id: number | null;
  unit: string | null;
  cost_price: number | null;
  selling_price: number | null;
  image: string | null;
  category?: { category_id: number; name: string } | null;
  inventoryUnit?: MeasurementUnit | null;
  company?: { name: string } | null;
  available_quantity?: number;
}

export interface Contact extends Stored {
  client_id?: number;
  supplier_id?: number;
  name: string;
  contact_name: string | null;
  email: string | null;
  phone: string | null;
  address: string | null;
}

export interface Category extends Stored {
  category_id: number;
  name: string;
  description: string | null;
}

/** One way in which a product is sold: a box, a dozen, or an exact measure. */
export interface Presentation {
  presentation_id: number;
  presentation_unit_id: number | null;
  name: string;
  /** How many units of the stock it takes. */
  equivalence_units: number;
  sale_price: number;
  barcode: string | null;
  is_default: boolean;
  is_active: boolean;
  allows_decimal_quantity: boolean | null;
  quantity_step: number | null;
  presentationUnit?: MeasurementUnit | null;
}

export interface SaleItem {
  item_id: number;
  product_id: number;
  item_type: Product['item_type'];
  quantity: number;
  unit_price: number;
  cost_price: number;
  discount: number;
  tax: number;
  line_total: number;
  product: Pick<Product, 'name' | 'item_type' | 'unit' | 'image'> | null;
  presentation: Pick<
    Presentation,
    'presentation_id' | 'name' | 'equivalence_units' | 'sale_price' | 'is_default' | 'is_active'
  > | null;
}

/** A stored sale with all that belongs to it. */
export interface PosSale {
  sale_id: number;
  invoice_number: string;
  sale_date: string;
  status: 'COMPLETED' | 'PENDING' | 'CANCELLED';
  payment_status: 'PAID' | 'PENDING';
  terminal_id: number | null;
  client_id: number | null;
  subtotal: number;
  discount: number;
  tax: number;
  total_amount: number;
  notes: string | null;
  location: { name: string; address: string | null } | null;
  terminal: { terminal_id: number; terminal_name: string } | null;
  client: { name: string } | null;
  cashier: { full_name: string; username: string } | null;
  paymentMethod: { name: string; type: PaymentMethodType } | null;
  saleItems: SaleItem[];
  payments: {
    /** None for an early sale, which was paid whole by the method that it names. */
    sale_payment_id?: number | null;
    payment_method_id: number;
    amount: number;
    paymentMethod: { name: string | null } | null;
  }[];
}
