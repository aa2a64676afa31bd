import './borrow';
import { initNext } from '../nextPage/initNext';
import { returnBuiltins } from '../page/builtins';
import { publish } from '../page/clipperWindow';

publish('initLuzentaComponent__next', initNext);
returnBuiltins();
