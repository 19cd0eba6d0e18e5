/** The run mode, not the build: `npm run dev` sets it. */
export const isDev = process.env.KAVU_MODE === 'development';

/** Port of the server that gives the page in development mode. */
export const DEV_PORT = 5173;
