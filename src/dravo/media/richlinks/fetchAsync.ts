import { EditorLogger } from '../../base/log/editorLog';

const log = new EditorLogger('dravo.util.http');

/** The service answered, but not with what was asked for. */
export class ResponseError extends Error {
  constructor(readonly response: Response) {
    super(response.statusText);
  }
}

/** Fails for every answer that is no success. */
export async function fetchAsync(url: string, init?: RequestInit): Promise<Response> {
  log.fine(`Fetching : ${url}`);
  const response = await fetch(url, init);
  log.fine(`Fetch response from : ${url}`, response.status);
  if (!response.ok) throw new ResponseError(response);
  return response;
}
