/** Where a build without the setting finds the service. */
const PRODUCTION_BACKEND_URL = 'https://api.kavu.example';

/** The service's base address without a trailing slash: every caller appends a path that begins with one. */
export function resolveBackendUrl(environment: NodeJS.ProcessEnv = process.env): string {
  return (environment.CORVESSA_BACKEND_URL || PRODUCTION_BACKEND_URL).replace(/\/+$/, '');
}
