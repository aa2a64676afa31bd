/** An id that no other client makes; it holds no comma. */
export const guid = (): string => crypto.randomUUID();
