/** By the time that a picture asked for now has failed, so have those that were asked for before it. */
export const afterFailedLoads = (): Promise<unknown> =>
  new Promise(resolve => Object.assign(new Image(), { onerror: resolve, src: 'x' }));
