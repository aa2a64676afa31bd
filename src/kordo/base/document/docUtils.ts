export * from './findNodes';
