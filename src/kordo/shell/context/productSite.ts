/** Where the explanation of the related content leads. */
export const productSite = 'https://www.corvanta.example/context';
