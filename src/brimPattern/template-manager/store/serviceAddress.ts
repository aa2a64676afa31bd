/** Between the service's address and the path of a request. */
export const pathPrefix = '/third/template/';

const morvelin = { host: 'app.morvelin.example', address: 'https://template.morvelin.example' };
const international = 'https://template.corvanta.example';

/** The template service of an account, for a host app that names none. */
export function serviceAddress(serviceHost?: string): string {
  return serviceHost === morvelin.host ? morvelin.address : international;
}
