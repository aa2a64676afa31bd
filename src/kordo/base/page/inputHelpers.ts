export * from './textFields';
