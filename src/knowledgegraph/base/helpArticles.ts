/*
 * Builds both help addresses on the help site of the deployment.
 */
import { deployment } from '../../common/deployment';
export const desktopHelpArticle = `${deployment.helpSite}/hc/articles/knowledge/`;
export const mobileHelpArticle = `${deployment.helpSite}/hc/articles/knowledge2/`;
