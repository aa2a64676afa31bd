/**
 * What Chrome 90 and Safari 15 lack of what we and our libraries call. The build runs it ahead of every page
 * and script but the clipper's, which are guests in other people's pages and do without.
 */
import './language';
import './platform';
import './dialog';
