/** A script address would run here, with all that this page may do. */
export function isPageAddress(address: string): boolean {
  try {
    return !/^(?:javascript|data|blob):$/.test(new URL(address, location.href).protocol);
  } catch {
    return false;
  }
}
