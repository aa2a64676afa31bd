/*
 * Writes a file node in one of several forms, chosen by its MIME type and the client. `iconOf`
 * decides first: without an icon the file becomes a plain header with a paper clip, its name and
 * its size. With one, mac gets an `embed` that refers to the file by hash, and other clients get
 * an image with the address from `resourceUrl` and the icon's name.
 */
import type { Node } from 'prosemirror-model';
import { isAudioFile, isVideoFile } from '../../base/resources/fileTypes';
import { escapeAttribute, escapeText } from './blockNoteText';

const office = 'application/vnd.openxmlformats-officedocument.';

/** The icons that the host's presentation has for types of files. */
const iconsByMime: { readonly [mime: string]: string } = {
  'application/pdf': 'pdf',
  'application/msword': 'word',
  [`${office}wordprocessingml.document`]: 'word',
  'application/vnd.ms-excel': 'excel',
  [`${office}spreadsheetml.sheet`]: 'excel',
  'application/vnd.ms-powerpoint': 'ppt',
  [`${office}presentationml.presentation`]: 'ppt',
  'application/zip': 'zip',
  'application/x-rar-compressed': 'zip',
  'application/x-7z-compressed': 'zip',
  'text/plain': 'txt',
  'text/markdown': 'txt',
};

/**
 * Consulted just for files of the type `application/octet-stream` on Windows, whose MIME type
 * tells nothing.
 */
const iconsByExtension: { readonly [extension: string]: string } = {
  pdf: 'pdf',
  doc: 'word',
  docx: 'word',
  xls: 'excel',
  xlsx: 'excel',
  ppt: 'ppt',
  pptx: 'ppt',
  zip: 'zip',
  rar: 'zip',
  '7z': 'zip',
  txt: 'txt',
  md: 'txt',
};

const lookUp = (table: { readonly [key: string]: string }, key: string) =>
  Object.hasOwn(table, key) ? table[key] : '';

/**
 * Each unit is rounded from the one before, in steps of 1000, so a size moves up at half a unit:
 * 499 stays `499 B`, 500 is `1 KB`, and 499500 rounds to 500 KB and then to `1 MB`.
 */
function fileSizeText(bytes: number): string {
  const kilobytes = Math.round(bytes / 1000);
  const megabytes = Math.round(kilobytes / 1000);
  const gigabytes = Math.round(megabytes / 1000);
  if (kilobytes < 1) return `${bytes} B`;
  if (megabytes < 1) return `${kilobytes} KB`;
  return gigabytes < 1 ? `${megabytes} MB` : `${gigabytes} GB`;
}

/** The host has the file by its place in the note's database, not by the address that the page shows it from. */
function resourceUrl(url: string): string {
  // An address without `http` is kept as it is. Of the others, `uid=7&index=3` gives `7:3` as the
  // place, and one that lacks either part gives an empty address.
  if (!url.includes('http')) return url;
  const user = /uid=(.*)&/.exec(url)?.[1];
  const index = /index=(.*)$/.exec(url)?.[1];
  return user !== undefined && index !== undefined ? `vq-resource://database/${user}:${index}` : '';
}

function iconOf(mime: string, name: string, isWindows: boolean): string {
  const icon = isWindows && mime === 'application/octet-stream' ? 'attachment' : lookUp(iconsByMime, mime);
  // `a.PDF` gives `pdf`. An extension that is not in the table leaves the general `attachment`
  // icon, so such a file never falls back to the header.
  if (icon === 'attachment') return lookUp(iconsByExtension, name.split('.').at(-1)!.toLowerCase()) || icon;
  return icon || (isAudioFile(mime) ? 'audio' : isVideoFile(mime) ? 'video' : '');
}

const paperClip =
  '<svg class="headerIcon" width="40" height="40" viewBox="0 0 24 24" xmlns="http://www.w3.org/2000/svg"><path fill="#D9D9D9" d="M16.500 6v11a4 4 0 01-8 0V5a2.500 2.500 0 015 0v10.500a1 1 0 01-2 0V6H10v9.500a2.500 2.500 0 005 0V5a4 4 0 00-8 0v12a5.500 5.500 0 0011 0V6z"/></svg>';

/** A file, recording or film of the note. */
export function attachmentToMarkup({ attrs }: Node, client: string): string {
  const name = escapeAttribute(attrs.filename);
  const size = fileSizeText(Number(attrs.filesize) || 0);
  const url = escapeAttribute(resourceUrl(String(attrs.url ?? '')));
  const type = String(attrs.type || attrs.mime || '');
  const icon = iconOf(type, String(attrs.filename ?? ''), client === 'win');
  const mime = escapeAttribute(type);
  const hash = escapeAttribute(attrs.hash);
  if (!icon) {
    const title = `<div class="title"><span class="name">${escapeText(attrs.filename)}</span></div>`;
    return `<div class="vqcp-kordo-file-vqmediafile-header" style="padding:0;">${paperClip}${title}<div class="filesize">${size}</div></div>`;
  }
  const isPdf = type === 'application/pdf';
  // For mac the icon has only decided that there is an `embed`; which one it was is not written.
  if (client === 'mac') {
    const kind = isPdf ? 'x-pdf' : 'x-attachment';
    return `<embed type="corvanta/${kind}" style="cursor:pointer;" id="vq-media:${mime}:${hash}" src="?hash=${hash}"/>`;
  }
  if (isPdf)
    return `<div class="vqcp-media-container"><img src="${url}" icontype="pdf" type="${mime}" data-filename="${name}"/></div>`;
  return `<img src="${url}" icontype="${icon}" type="${mime}" filesize="${size}" data-filename="${name}"/>`;
}
