// What sets of widgets that are loaded later use of the page's own scripts. Each of them imports all of it. The build puts
// modules that different scripts need into different files, and without this the page would start with many small ones.

import '../../../common/texts'
import '../../../common/turns'
import '../../../common/values'
import '../../widget'
import '../base/button'
import '../base/commandKey'
import '../base/container'
import '../base/input'
import './classWords'
import './component'
import './create'
import './icons'
import './markup'
import './overlay'
import './placement'
import './tableWidgets'
