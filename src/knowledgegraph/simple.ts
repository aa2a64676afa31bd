/*
 * Starts the two-way link page with its own slice, host commands and view.
 */
import { twoWayLinkCommands } from './host/commands';
import { mountGraphPage } from './mountGraphPage';
import { twoWayLinkSlice } from './store/pageSlice';
import { TwoWayLinkPage } from './views/TwoWayLinkPage';

mountGraphPage(twoWayLinkSlice, twoWayLinkCommands, TwoWayLinkPage);
