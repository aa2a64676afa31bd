export * from './findMarks';
