/**
 * A form's fields hide the members of its element that have their names, `childNodes` say: nothing can walk
 * such a tree. So forms are plain blocks before the markup is parsed.
 */
export const formsAsBlocks = (markup: string): string => markup.replace(/<(\/?)form(?=[\s/>])/gi, '<$1div');
