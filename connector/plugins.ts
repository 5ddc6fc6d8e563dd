// Calls the code of the configuration's plugins.

import { pathToFileURL } from 'node:url'
import type { ConnectorCommand } from '../common/connectorProtocol'
import { isRecord } from '../common/values'
import { fromRecord, toRecord } from '../runtime/fs/node/remoteDriver'
import type { Client } from './client'
import type { Configuration, PluginPlace } from './configuration'

/**
 * What a plugin's script exports: objects and classes, whose methods the cloud calls by name. `create` makes the counterpart
 * of an object that the cloud has, from what the cloud tells of it.
 */
export interface Plugin {
  readonly create?: (state: Readonly<Record<string, unknown>>) => unknown
  readonly [name: string]: unknown
}

export class Plugins {
  private readonly places: ReadonlyMap<string, PluginPlace>
  private readonly loaded = new Map<string, Promise<Plugin>>()

  constructor({ plugins = {} }: Configuration) {
    this.places = new Map(Object.entries(plugins))
  }

  async run(client: Client, { cmd, type, plugin: name, obj, args }: ConnectorCommand): Promise<unknown> {
    const plugin = await this.load(String(name))
    const key = `${String(name)}/${isRecord(obj) ? String(obj.instanceIndex) : ''}`
    if (type === 'do') {
      client.instances.delete(key)
      return undefined
    }
    if (isRecord(obj) && !plugin.create) throw new Error(`The plugin ${String(name)} makes no objects`)
    const target = isRecord(obj)
      ? await counterpartOf(client, key, plugin, obj)
      : exported(plugin, String(obj))
    const method = findMethod(target, String(cmd))
    if (!method) throw new Error(`The plugin ${String(name)} has no method ${String(cmd)}`)
    return toRecord(await method.apply(target, Array.isArray(args) ? args.map(fromRecord) : []))
  }

  private load(name: string): Promise<Plugin> {
    const known = this.loaded.get(name)
    if (known) return known
    const place = this.places.get(name)
    if (!place) throw new Error(`This connector has no plugin ${name}`)
    const loading = loadPlugin(place)
    this.loaded.set(name, loading)
    // The next call tries again.
    loading.catch(() => this.loaded.delete(name))
    return loading
  }
}

/** Made with the first call for the object. Others may come before it is there. */
function counterpartOf(
  { instances }: Client,
  key: string,
  plugin: Plugin,
  obj: Readonly<Record<string, unknown>>,
): Promise<unknown> {
  const { instanceIndex: _, ...state } = obj
  const counterpart = instances.get(key) ?? { state }
  instances.set(key, counterpart)
  counterpart.made ??= (async () => plugin.create!(counterpart.state))()
  counterpart.made.catch(() => (counterpart.made = undefined))
  return counterpart.made
}

async function loadPlugin({ module, activeDirectory }: PluginPlace): Promise<Plugin> {
  if (module) return (await import(pathToFileURL(module).href)) as Plugin
  const { Directory, DIRECTORY_OPERATIONS } = await import('../runtime/connectors/activeDirectory')
  const directory = new Directory(activeDirectory ?? {})
  const methods = DIRECTORY_OPERATIONS.map((name) => [
    name,
    (...given: unknown[]) => directory.exec(name, ...given),
  ])
  return { ActiveDirectory: Object.fromEntries(methods) as unknown }
}

function exported(plugin: Plugin, name: string): unknown {
  return Object.hasOwn(plugin, name) ? plugin[name] : undefined
}

type Method = (...args: unknown[]) => unknown

/** A method of the object or its classes, and none that every object or function has. */
function findMethod(target: unknown, name: string): Method | undefined {
  if (name === 'constructor' || target === null || target === undefined) return undefined
  let holder = target as object | null
  while (holder && holder !== Object.prototype && holder !== Function.prototype) {
    const found = Object.getOwnPropertyDescriptor(holder, name)?.value as unknown
    if (typeof found === 'function') return found as Method
    holder = Object.getPrototypeOf(holder) as object | null
  }
  return undefined
}
