import type { Category as CategoryModel } from '../../server/model/catalog/category.ts';
import type { Client } from '../../server/model/catalog/client.ts';
import type { Location as LocationModel } from '../../server/model/catalog/location.ts';
import type { MeasurementUnit as UnitModel } from '../../server/model/catalog/measurementUnit.ts';
import type { getByProduct } from '../../server/services/catalog/productPresentationService.ts';
import type { getAllForDropdown, getProduct } from '../../server/services/catalog/productService.ts';
import type { updateReservedQuantities } from '../../server/services/catalog/reservedQuantityService.ts';
import type { Answer, Row } from '../shell/records/served.ts';

/** What the server tells of a single record besides its own fields. */
type OfCompany = { company?: { name: string } | null };

export type Category = Row<typeof CategoryModel> & OfCompany;
export type Location = Row<typeof LocationModel> & OfCompany;
/** A client or a supplier: they differ in nothing but their keys. */
export type Contact = Omit<Row<typeof Client>, 'client_id'> &
  OfCompany & { client_id?: number; supplier_id?: number };

type SingleProduct = Answer<typeof getProduct>;
/** Lists leave out in which forms it is sold. */
export type Product = Omit<SingleProduct, 'presentations'> & Partial<Pick<SingleProduct, 'presentations'>>;
/** What a product is counted in. */
export type MeasurementUnit = NonNullable<Product['inventoryUnit']>;
/** All that a company has decided about one of its units. */
export type CompanyUnit = Row<typeof UnitModel>;
/** A product as it is offered where one is chosen, with what lies at the place that was asked for. */
export type ProductChoice = Answer<typeof getAllForDropdown>[number] & {
  available_quantity?: number;
  /** Only told with a place: the forms in which it is sold, the main one first. */
  presentations?: OfferedPresentation[];
};
/** One way in which a product is sold: a box, a dozen, or an exact measure. */
export type Presentation = Answer<typeof getByProduct>[number];
/** What a till knows of it. */
export type OfferedPresentation = Pick<
  Presentation,
  | 'presentation_id'
  | 'name'
  | 'equivalence_units'
  | 'sale_price'
  | 'barcode'
  | 'allows_decimal_quantity'
  | 'presentationUnit'
>;
/** What is set aside of a product at a location. */
export type Reservation = Answer<typeof updateReservedQuantities>[number];
