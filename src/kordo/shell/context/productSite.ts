import { deployment } from '../../../common/deployment';
/** Where the explanation of the related content leads. */
export const productSite = `${deployment.webSite}/context`;
