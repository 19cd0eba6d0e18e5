/** How the sessions of agents on the user's computer are read: their tool calls, their texts, their transcript. */
export * from './build-transcript';
export * from './line-diff';
export * from './tool-call';
export * from './tool-kinds';
export * from './tool-output';
export * from './tool-paths';
export * from './tool-spec';
export * from './tool-title';
export * from './user-text';
