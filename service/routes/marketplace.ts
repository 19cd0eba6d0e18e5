/*
 * Gives fixed answers: no network application for anyone, and Germany and France as the seller
 * countries, without regions or tax questions.
 */
import type { App } from '../service';

const country = (value: string, label: string) => ({
  value,
  label,
  seller_supported: true,
  region_required: false,
  regions: [],
  tax_questions: [],
});

export function register(app: App): void {
  app.get('/api/network-applications', (c) => c.json({ application: null }));
  app.get('/api/marketplace/seller-information-options', (c) =>
    c.json({ countries: [country('DE', 'Germany'), country('FR', 'France')] }),
  );
}
