export * from './agent';
export * from './contact';
export * from './content';
export * from './desktop';
export * from './protocol';
export * from './session';
export * from './settings';
export * from './workspace';
