// Makes emojis of their codes. It is loaded with the first text that has one.

import { nameToEmoji } from 'gemoji'

const CODES = /:([\w+-]+):/g

/** The cursor stays behind what it was behind. */
export function drawEmojis(area: HTMLElement): void {
  const selection = getSelection()
  const texts = document.createTreeWalker(area, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    for (const { 0: code, 1: name = '', index } of [...text.data.matchAll(CODES)].toReversed()) {
      const emoji = Object.hasOwn(nameToEmoji, name) ? nameToEmoji[name] : undefined
      if (!emoji) continue
      const behind = selection?.anchorNode === text ? selection.anchorOffset - index - code.length : -1
      text.replaceData(index, code.length, emoji)
      if (behind >= 0) selection?.collapse(text, index + emoji.length + behind)
    }
  }
}
