import { Company } from './access/company.ts';
import { Permission } from './access/permission.ts';
import { ResourceAccessGrant } from './access/resourceAccessGrant.ts';
import { Role } from './access/role.ts';
import { RolePermission } from './access/rolePermission.ts';
import { User } from './access/user.ts';
import { UserRole } from './access/userRole.ts';
import {
  CrossSellCache,
  ForecastCache,
  PriceOptimizationCache,
  ProductPerformanceCache,
  SlowMovingCache,
  StockoutImpactCache,
} from './analysisCaches.ts';
import { CashFund } from './cash/cashFund.ts';
import { CashFundMovement } from './cash/cashFundMovement.ts';
import { CashMovementCategory } from './cash/cashMovementCategory.ts';
import { CashRegister } from './cash/cashRegister.ts';
import { OperationalCycle } from './cash/operationalCycle.ts';
import { RegisterSession } from './cash/registerSession.ts';
import { RegisterSessionMethod } from './cash/registerSessionMethod.ts';
import { SaleAccount } from './cash/saleAccount.ts';
import { SalePayment } from './cash/salePayment.ts';
import { CatalogChange } from './catalog/catalogChange.ts';
import { Category } from './catalog/category.ts';
import { Client } from './catalog/client.ts';
import { Inventory } from './catalog/inventory.ts';
import { Location } from './catalog/location.ts';
import { MeasurementUnit } from './catalog/measurementUnit.ts';
import { Product } from './catalog/product.ts';
import { ProductPresentation } from './catalog/productPresentation.ts';
import { StockMovement } from './catalog/stockMovement.ts';
import { Supplier } from './catalog/supplier.ts';
import { SupplierProduct } from './catalog/supplierProduct.ts';
import { WeightDeviceConnection } from './catalog/weightDeviceConnection.ts';
import { ChecklistSubmission } from './checklistSubmission.ts';
import { ChecklistTemplate } from './checklistTemplate.ts';
import { CompletedRequest } from './completedRequest.ts';
import { DocumentNumber } from './documentNumber.ts';
import { DomainEventLog } from './domainEventLog.ts';
import { File } from './file.ts';
import { DianDocument } from './invoicing/dianDocument.ts';
import { DianSettings } from './invoicing/dianSettings.ts';
import { Log } from './log.ts';
import { PaymentMethod } from './sales/paymentMethod.ts';
import { PosSale } from './sales/posSale.ts';
import { PosSaleItem } from './sales/posSaleItem.ts';
import { PosTerminal } from './sales/posTerminal.ts';
import { Quotation } from './sales/quotation.ts';
import { QuotationItem } from './sales/quotationItem.ts';
import { Setting } from './setting.ts';
import { Upgrade } from './upgrade.ts';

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
  CatalogChange,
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
  CashRegister,
  RegisterSession,
  RegisterSessionMethod,
  SaleAccount,
  SalePayment,
  CashFund,
  CashMovementCategory,
  OperationalCycle,
  CashFundMovement,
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
  Upgrade,
  DomainEventLog,
  DianSettings,
  DianDocument,
};

type Registered = typeof modelRegistry;

// Relations name a model as it is called itself.
declare module '../lib/model/model.ts' {
  interface Models extends Registered {
    ProductPresentation: typeof ProductPresentation;
    ForecastCache: typeof ForecastCache;
  }
}
