/** Whether the node has a place on the page. Many iPhones don't know `checkVisibility`. */
export const isShown = (node: Element): boolean => node.getClientRects().length > 0
