export * from './paragraphs';
