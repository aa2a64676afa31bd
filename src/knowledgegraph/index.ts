/*
 * Loading this module mounts the page at once, from a slice, commands and a view.
 */
import { fullGraphCommands } from './host/commands';
import { mountGraphPage } from './mountGraphPage';
import { fullGraphSlice } from './store/pageSlice';
import { FullGraphPage } from './views/FullGraphPage';

mountGraphPage(fullGraphSlice, fullGraphCommands, FullGraphPage);
