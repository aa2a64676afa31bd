import './borrow';
import { initDetect } from '../detect/initDetect';
import { returnBuiltins } from '../page/builtins';
import { publish } from '../page/clipperWindow';

publish('initLuzentaComponent__detect', initDetect);
returnBuiltins();
