export * from './handleDrop';
export * from './startDrag';
