export * from './codeBlockChanges';
