import type { PageChange } from '../../../common/events'
import type { RequirementList } from '../../../common/screens'
import type { Reports } from '../../../common/widgetTable'
import type { TreeNode } from '../treeNode'
import { Container } from './container'

/** Shows one of its children at a time. */
export class AltContainer extends Container {
  static override readonly reports: Reports<keyof AltContainer> = {
    ...Container.reports,
    selectedPage: 'state',
  }
  /** The class of the children that are pages, where each has a tab. Without it all children are. */
  static readonly pageClass: string | undefined

  selectedPage?: number

  onChangePage?(change: PageChange, element: this): unknown

  override insertBefore(child: TreeNode, sibling?: string | null, requirements?: RequirementList): void {
    keepPage(this, () => super.insertBefore(child, sibling, requirements))
  }

  override appendChild(child: TreeNode, requirements?: RequirementList): void {
    keepPage(this, () => super.appendChild(child, requirements))
  }

  override removeChild(child: TreeNode, triggerAnimation?: boolean): void {
    keepPage(this, () => super.removeChild(child, triggerAnimation))
  }

  override letGo(child: TreeNode): void {
    keepPage(this, () => super.letGo(child))
  }
}

/**
 * The page that people see stays. It has another number when others come or go before it, as the renderer knows. When it goes
 * itself, the next one takes its place, and of tabs the one before if there is none: people must see where they are.
 */
function keepPage(holder: AltContainer, change: () => void): void {
  const { selectedPage = -1 } = holder
  const shown = pagesOf(holder)[selectedPage]
  change()
  if (!shown || !holder.view.isOpen) return
  const pages = pagesOf(holder)
  let place = pages.indexOf(shown)
  if (place < 0 && pageClassOf(holder)) place = Math.min(selectedPage, pages.length - 1)
  if (place >= 0 && place !== selectedPage) holder.selectedPage = place
}

function pagesOf(holder: AltContainer): readonly TreeNode[] {
  const { elements = [] } = holder
  const pageClass = pageClassOf(holder)
  return pageClass ? elements.filter((child) => 'class' in child && child.class === pageClass) : [...elements]
}

const pageClassOf = ({ constructor }: AltContainer): string | undefined =>
  (constructor as typeof AltContainer).pageClass
