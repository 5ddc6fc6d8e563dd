// Runs the benchmarks in bench/ and prints their results beside those of their yardsticks. It only measures, and never
// fails because of a ratio. `npm run bench lists documents` runs only those.

import { readdir } from 'node:fs/promises'
import { resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import type { Benchmark } from '../bench/benchmark'

const FOLDER = 'bench'
/** Minutes for one benchmark. Each needs less than four. */
const LONGEST = 10

const wanted = process.argv.slice(2)
const files = (await readdir(FOLDER))
  .filter((name) => name.endsWith('.bench.ts'))
  .filter((name) => wanted.length === 0 || wanted.includes(name.replace('.bench.ts', '')))
  .sort()
for (const file of files) {
  console.log(file)
  try {
    const module = (await import(pathToFileURL(resolve(FOLDER, file)).href)) as { benchmarks: Benchmark[] }
    for (const benchmark of module.benchmarks) await measure(benchmark)
  } catch (error) {
    console.error('  can not run:', error)
  }
}
// A benchmark that has failed may have left phones or servers behind.
process.exit()

async function measure({ name, target, run }: Benchmark): Promise<void> {
  try {
    const { ratio, notes } = await Promise.race([run(), timeUp()])
    const comparison = `${ratio.toFixed(2)} times the yardstick (target: at most ${target})`
    console.log(`  ${name}: ${comparison}${notes ? `, ${notes}` : ''}`)
  } catch (error) {
    console.error(`  ${name}: failed:`, error)
  }
}

/** Whatever a benchmark waits for, the run ends. */
async function timeUp(): Promise<never> {
  await pause(LONGEST * 60_000, undefined, { ref: false })
  throw new Error(`It has no result after ${LONGEST} minutes`)
}
