import type { SellerInformationOptions } from '../../shared/seller-information';
import { apiJson } from './api-client';

export const marketplaceClient = {
  /** Countries, regions and tax questions with their labels. */
  sellerInformationOptions: () => apiJson<SellerInformationOptions>('/api/marketplace/seller-information-options'),
};
