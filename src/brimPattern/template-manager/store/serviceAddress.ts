import { deployment } from '../../../common/deployment';
/** Between the service's address and the path of a request. */
export const pathPrefix = '/third/template/';

/** The template service of an account, for a host app that names none. */
export function serviceAddress(serviceHost?: string): string {
  return serviceHost === deployment.morvelinHost
    ? deployment.morvelinTemplateService
    : deployment.templateService;
}
