/** A command's name without that of the module that some hosts put before it. */
export const plainName = (name: string): string => name.replace(/^(?:rte|content|richlinks)\./, '');
