import type { Category as CategoryModel } from '../../server/model/catalog/category.ts';
import type { Client } from '../../server/model/catalog/client.ts';
import type { Location as LocationModel } from '../../server/model/catalog/location.ts';
import type { MeasurementUnit as UnitModel } from '../../server/model/catalog/measurementUnit.ts';
import type { getByProduct } from '../../server/services/catalog/productPresentationService.ts';
import type { getAllForDropdown, getProduct } from '../../server/services/catalog/productService.ts';
import type { updateReservedQuantities } from '../../server/services/catalog/reservedQuantityService.ts';
import type { ResponseData, Row } from '../shell/records/apiTypes.ts';

/** The company, which the server adds to single records. */
type WithCompany = { company?: { name: string } | null };

export type Category = Row<typeof CategoryModel> & WithCompany;
export type Location = Row<typeof LocationModel> & WithCompany;
/** A client or a supplier, which only differ in their keys. */
export type Contact = Omit<Row<typeof Client>, 'client_id'> &
  WithCompany & { client_id?: number; supplier_id?: number };

type SingleProduct = ResponseData<typeof getProduct>;
/** In lists, `presentations` is missing or contains only barcodes. */
export type Product = Omit<SingleProduct, 'presentations'> & Partial<Pick<SingleProduct, 'presentations'>>;
/** The unit in which a product is counted, as the product contains it. */
export type MeasurementUnit = NonNullable<Product['inventoryUnit']>;
/** The full record of a measurement unit. */
export type MeasurementUnitRecord = Row<typeof UnitModel>;
/** A product as an option in a selection. */
export type ProductChoice = ResponseData<typeof getAllForDropdown>[number] & {
  /** Stock at the requested location, including its reserved part; undefined for services and without a location. */
  available_quantity?: number;
  /** Barcodes of one inventory unit; undefined with a location, where `presentations` has all barcodes. */
  barcodes?: string[];
  /** Presentations of another size that have a barcode; undefined with a location as well. */
  packages?: { name: string; equivalence_units: number; barcode: string }[];
  /** The ways in which it is sold, the main one first; undefined for services and without a location. */
  presentations?: OfferedPresentation[];
};
/** A way in which a product is sold: by the box, by the dozen, or by exact measure. */
export type Presentation = ResponseData<typeof getByProduct>[number];
/** The fields of a presentation that the sale screen needs. */
export type OfferedPresentation = Pick<
  Presentation,
  | 'presentation_id'
  | 'name'
  | 'equivalence_units'
  | 'sale_price'
  | 'barcode'
  | 'allows_decimal_quantity'
  | 'quantity_step'
  | 'presentationUnit'
>;
/** The reserved quantity of a product at a location. */
export type Reservation = ResponseData<typeof updateReservedQuantities>[number];
