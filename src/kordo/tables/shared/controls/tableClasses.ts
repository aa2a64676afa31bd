import tableStyleClasses from './tableControls.module.css';

/** The classes of the controls around plain and smart tables, by their logical names. */
export const classes: Record<string, string> = tableStyleClasses;

export const join = (...names: (string | false | undefined)[]): string => names.filter(Boolean).join(' ');
