/*
 * Describes browser and system for the host. The system comes from the bracketed parts of the
 * user-agent text, the browser's name from flags on the clipper's window, and its version from the
 * same user-agent text. Whatever can't be found becomes an "Unknown" name.
 */
import { clipperWindow } from '../page/clipperWindow';

export interface SystemInfo {
  browser: string;
  os: string;
}

const windowsVersions: Record<string, string | undefined> = {
  '3.1': 'Windows NT 3.1',
  '3.5': 'Windows NT 3.5',
  '3.51': 'Windows NT 3.51',
  '4.0': 'Windows NT 4.0',
  '5.0': 'Windows 2000',
  '5.01': 'Windows 2000 SP1',
  '5.1': 'Windows XP',
  '5.2': 'Windows XP x64',
  '6.0': 'Windows Vista',
  '6.1': 'Windows 7',
  '6.2': 'Windows 8',
  '6.3': 'Windows 8.1',
};

function textAfter(piece: string, marker: string): string | undefined {
  const at = piece.indexOf(marker);
  // Nothing behind the marker counts as no marker.
  return at < 0 ? undefined : piece.slice(at + marker.length) || undefined;
}

/** The system that one piece of a user-agent text names, if it names one. */
export function parseOperatingSystem(piece: string): string | undefined {
  if (/windows/i.test(piece)) {
    const version = textAfter(piece, 'Windows NT ');
    // "6.1" gives "Windows 7", and a version missing from the table, such as "10.0", plain
    // "Windows". Without the marker the result is undefined, so the caller's search goes on.
    return version && (windowsVersions[version] ?? 'Windows');
  }
  if (/mac os x/i.test(piece)) {
    const version = textAfter(piece, 'OS X ');
    return version && `Mac ${version.replaceAll('_', '.')}`;
  }
  if (/cros/i.test(piece)) {
    const version = textAfter(piece, 'CrOS ');
    return version && `Chrome OS ${version}`;
  }
  return /linux|freebsd/i.test(piece) ? piece : undefined;
}

function browserName(userAgent: string): string {
  const tokens = (names: string[]): string | undefined => {
    const found = names.map(name => userAgent.split(name)[1]?.match(/^\S+/)?.[0]);
    // One missing marker voids the whole version. Otherwise the parts are joined in the order of
    // the markers, Opera's own before Chrome's.
    return found.includes(undefined) ? undefined : found.join('/');
  };
  const { SAFARI, OPERA, YANDEX } = clipperWindow;
  // The first flag that is set decides, whatever other browsers the text names.
  const [name, markers] = SAFARI
    ? ['Safari', ['Version/']]
    : OPERA
      ? ['Opera', ['OPR/', 'Chrome/']]
      : YANDEX
        ? ['Yandex', ['YaBrowser/', 'Chrome/']]
        : ['Chrome', ['Chrome/']];
  const version = tokens(markers as string[]);
  return version ? `${name} ${version}` : 'Unknown browser';
}

export function generateSystemInfo(): SystemInfo {
  const { userAgent } = navigator;
  const pieces = [...userAgent.matchAll(/\(([^)]*)\)/g)].flatMap(([, group]) => group.split(/;\s?/));
  // The first piece that names a system wins: "Linux; Android 9; wv" gives "Linux".
  const os = pieces.map(parseOperatingSystem).find(Boolean);
  return { browser: browserName(userAgent), os: os ?? 'Unknown OS' };
}
