export * from '../../shared/diagnostic-reporter';
