// A conversation with a program on a server of its own.

import { does, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export const chatWidgets = {
  ChatView: {
    tag: 'iframe',
    words: 'chat-view',
    properties: {
      botName: { own: 'text' },
      title: { own: 'text' },
      icon: { own: 'text' },
      /** The server of the conversation. */
      serverUrl: { own: 'text' },
      /** What the program may do with the app's elements: "r" reads their values, "rw" also changes them. */
      DOMAccess: { own: ['r', 'rw'] },
      /** Loads the conversation. Before that nothing is exchanged. */
      enabled: { own: 'flag' },
      microphone: { own: 'flag' },
      apiKey: { own: 'text' },
      /** A sheet for the conversation's page. */
      css: { own: 'text' },
    },
    events: {
      onMessage: told<object | undefined>(),
      onError: told<unknown>(),
      onStartListening: told(),
      onStopListening: told(),
      onFocus: told(),
      onLoad: told(),
      onSessionLoad: told<string>(),
      onSessionsReceived: told<readonly object[]>(),
    },
    methods: {
      sendData: does<[data: unknown]>(),
      startSession: does<[params?: { language?: string; [name: string]: unknown }]>(),
      endSession: does(),
      addMessage: does<[text: string]>(),
      startListening: does(),
      stopListening: does(),
      getSessions: does<[filter?: unknown]>(),
      loadSession: does<[id: string]>(),
      hideSession: does<[id: string]>(),
    },
  },
} as const satisfies WidgetRows
