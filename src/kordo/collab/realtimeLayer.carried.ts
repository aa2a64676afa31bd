import * as piece from './connect';

/** The real-time layer: shared documents, their binding to the view, and the socket. */
export const realtimeLayer = () => piece;
