export * from './domNodes';
