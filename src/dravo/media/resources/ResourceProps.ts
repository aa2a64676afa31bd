/** What is known of a resource while it changes its form: from the markup, and from the host's record. */
export interface ResourceProps {
  hash?: string;
  /** Its MIME type, in lower case. */
  type?: string;
  reference?: string;
  url?: string;
  filename?: string;
  filesize?: number | string;
  title?: string;
  thumbnailURL?: string;
  state?: string;
  progress?: number;
  downloaded?: string;
  timestamp?: number | string;
  width?: number | string;
  height?: number | string;
  style?: string;
  hidden?: boolean;
  elementId?: string;
  overlayImageURL?: string;
  overlayOpacity?: number | string;
  attachment?: boolean;
  [name: string]: unknown;
}
