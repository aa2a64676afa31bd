/** The commands that align paragraphs, and what each sets. */
export const alignments = {
  justifyleft: 'left',
  justifycenter: 'center',
  justifyright: 'right',
  justifyfull: 'justify',
} as const;

export const isAlignment = (name: string): name is keyof typeof alignments => Object.hasOwn(alignments, name);
