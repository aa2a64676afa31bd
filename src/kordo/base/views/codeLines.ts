export * from '../blocks/codeLines';
