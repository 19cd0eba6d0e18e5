/** The product's web site; a build may name another one. */
const WEB_SITE_URL: string = import.meta.env?.VITE_WEB_SITE_URL || 'https://kavu.example';

export const webSitePage = (path: `/${string}`): string => `${WEB_SITE_URL.replace(/\/+$/, '')}${path}`;
