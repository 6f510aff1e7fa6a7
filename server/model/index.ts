/** Registry of all models by name. Two are exported under older names. */
export { Company } from './access/company.ts';
export { Permission } from './access/permission.ts';
export { ResourceAccessGrant } from './access/resourceAccessGrant.ts';
export { Role } from './access/role.ts';
export { RolePermission } from './access/rolePermission.ts';
export { User } from './access/user.ts';
export { UserRole } from './access/userRole.ts';
export {
  CrossSellCache,
  ForecastCache as aiReportCache,
  PriceOptimizationCache,
  ProductPerformanceCache,
  SlowMovingCache,
  StockoutImpactCache,
} from './analysisCaches.ts';
export { CashFund } from './cash/cashFund.ts';
export { CashFundMovement } from './cash/cashFundMovement.ts';
export { CashMovementCategory } from './cash/cashMovementCategory.ts';
export { CashRegister } from './cash/cashRegister.ts';
export { OperationalCycle } from './cash/operationalCycle.ts';
export { RegisterSession } from './cash/registerSession.ts';
export { RegisterSessionMethod } from './cash/registerSessionMethod.ts';
export { SaleAccount } from './cash/saleAccount.ts';
export { SalePayment } from './cash/salePayment.ts';
export { CatalogChange } from './catalog/catalogChange.ts';
export { Category } from './catalog/category.ts';
export { Client } from './catalog/client.ts';
export { Inventory } from './catalog/inventory.ts';
export { Location } from './catalog/location.ts';
export { MeasurementUnit } from './catalog/measurementUnit.ts';
export { Product } from './catalog/product.ts';
export { ProductPresentation as product_presentation } from './catalog/productPresentation.ts';
export { StockLot } from './catalog/stockLot.ts';
export { StockMovement } from './catalog/stockMovement.ts';
export { Supplier } from './catalog/supplier.ts';
export { SupplierProduct } from './catalog/supplierProduct.ts';
export { WeightDeviceConnection } from './catalog/weightDeviceConnection.ts';
export { ChecklistSubmission } from './checklistSubmission.ts';
export { ChecklistTemplate } from './checklistTemplate.ts';
export { CompletedRequest } from './completedRequest.ts';
export { DocumentNumber } from './documentNumber.ts';
export { DomainEventLog } from './domainEventLog.ts';
export { File } from './file.ts';
export { DianDocument } from './invoicing/dianDocument.ts';
export { DianSettings } from './invoicing/dianSettings.ts';
export { Log } from './log.ts';
export { PaymentMethod } from './sales/paymentMethod.ts';
export { PosSale } from './sales/posSale.ts';
export { PosSaleItem } from './sales/posSaleItem.ts';
export { PosTerminal } from './sales/posTerminal.ts';
export { Quotation } from './sales/quotation.ts';
export { QuotationItem } from './sales/quotationItem.ts';
export { Setting } from './setting.ts';
export { Upgrade } from './upgrade.ts';
