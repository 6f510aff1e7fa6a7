import {
  CrossSellCache,
  ForecastCache,
  PriceOptimizationCache,
  ProductPerformanceCache,
  SlowMovingCache,
  StockoutImpactCache,
} from './analysisCaches.ts';
import { Category } from './category.ts';
import { ChecklistSubmission } from './checklistSubmission.ts';
import { ChecklistTemplate } from './checklistTemplate.ts';
import { Client } from './client.ts';
import { Company } from './company.ts';
import { CompletedRequest } from './completedRequest.ts';
import { DocumentNumber } from './documentNumber.ts';
import { DomainEventLog } from './domainEventLog.ts';
import { File } from './file.ts';
import { Inventory } from './inventory.ts';
import { Location } from './location.ts';
import { Log } from './log.ts';
import { MeasurementUnit } from './measurementUnit.ts';
import { PaymentMethod } from './paymentMethod.ts';
import { Permission } from './permission.ts';
import { PosSale } from './posSale.ts';
import { PosSaleItem } from './posSaleItem.ts';
import { PosTerminal } from './posTerminal.ts';
import { Product } from './product.ts';
import { ProductPresentation } from './productPresentation.ts';
import { Quotation } from './quotation.ts';
import { QuotationItem } from './quotationItem.ts';
import { ResourceAccessGrant } from './resourceAccessGrant.ts';
import { Role } from './role.ts';
import { RolePermission } from './rolePermission.ts';
import { Setting } from './setting.ts';
import { StockMovement } from './stockMovement.ts';
import { Supplier } from './supplier.ts';
import { SupplierProduct } from './supplierProduct.ts';
import { User } from './user.ts';
import { UserRole } from './userRole.ts';
import { WeightDeviceConnection } from './weightDeviceConnection.ts';

/** Every model. Two of them are registered under older names. */
export const modelRegistry = {
  Company,
  User,
  Role,
  Permission,
  RolePermission,
  UserRole,
  ResourceAccessGrant,
  Setting,
  Log,
  File,
  Category,
  Product,
  product_presentation: ProductPresentation,
  MeasurementUnit,
  Supplier,
  SupplierProduct,
  Client,
  Location,
  Inventory,
  StockMovement,
  WeightDeviceConnection,
  PaymentMethod,
  PosSale,
  PosSaleItem,
  PosTerminal,
  Quotation,
  QuotationItem,
  aiReportCache: ForecastCache,
  CrossSellCache,
  PriceOptimizationCache,
  ProductPerformanceCache,
  SlowMovingCache,
  StockoutImpactCache,
  ChecklistTemplate,
  ChecklistSubmission,
  DocumentNumber,
  CompletedRequest,
  DomainEventLog,
};

type Registered = typeof modelRegistry;

// Relations name a model as it is called itself.
declare module '../lib/model/model.ts' {
  interface Models extends Registered {
    ProductPresentation: typeof ProductPresentation;
    ForecastCache: typeof ForecastCache;
  }
}
