/** How the tool calls of agents on the user's computer are read and shown. */
export * from './line-diff';
export * from './tool-call';
export * from './tool-kinds';
export * from './tool-output';
export * from './tool-paths';
export * from './tool-spec';
export * from './tool-title';
