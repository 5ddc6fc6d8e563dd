// What the charts of a service show while somebody edits a screen that has no rows for them. Most kinds read columns of
// their own.

export interface Sample {
  readonly columns: readonly string[]
  readonly data: readonly (readonly unknown[])[]
}

const MONTHS = ['January', 'February', 'March', 'April', 'May', 'June']
const SERIES = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H']
const day = (count: number): Date => new Date(2027, 0, count)

const series: Sample = {
  columns: ['Month', ...SERIES],
  data: MONTHS.map((month, at) => [month, ...SERIES.map((_, place) => 10 + ((7 * at + 5 * place) % 23))]),
}
const shares: Sample = {
  columns: ['Country', 'A'],
  data: [
    ['Italy', 42],
    ['France', 35],
    ['Germany', 31],
    ['Spain', 24],
    ['Austria', 12],
    ['Greece', 9],
  ],
}

const samples: ReadonlyMap<unknown, Sample> = new Map([
  ...['PieChart', 'DonutChart', 'GeoChart', 'Gauge'].map((type) => [type, shares] as const),
  ['ScatterChart', { columns: ['A', 'B'], data: MONTHS.map((_, at) => [at, (at * at) % 7]) }],
  [
    'OrgChart',
    {
      columns: ['Name', 'Above'],
      data: [
        ['Anna', ''],
        ['Bruno', 'Anna'],
        ['Carla', 'Anna'],
        ['Dario', 'Carla'],
      ],
    },
  ],
  [
    'TreeMap',
    {
      columns: ['Place', 'Part of', 'Size', 'Colour'],
      data: [
        ['Global', null, 0, 0],
        ['Europe', 'Global', 0, 0],
        ['Asia', 'Global', 0, 0],
        ['Italy', 'Europe', 30, 10],
        ['France', 'Europe', 24, -8],
        ['Japan', 'Asia', 28, 4],
        ['India', 'Asia', 40, 16],
      ],
    },
  ],
  [
    'Timeline',
    {
      columns: ['Name', 'Start', 'End'],
      data: [
        ['Plan', day(1), day(12)],
        ['Build', day(8), day(26)],
        ['Try', day(20), day(31)],
      ],
    },
  ],
  [
    'Gantt',
    {
      columns: ['TaskID', 'TaskName', 'Start', 'End', 'Duration', 'PercentComplete', 'Dependencies'],
      data: [
        ['plan', 'Plan', day(1), day(12), 0, 100, null],
        ['build', 'Build', day(12), day(26), 0, 40, 'plan'],
        ['try', 'Try', day(26), day(31), 0, 0, 'plan,build'],
      ],
    },
  ],
  [
    'Sankey',
    {
      columns: ['From', 'To', 'Weight'],
      data: ['Italy', 'France', 'Spain', 'Greece'].flatMap((from, at) =>
        ['Canada', 'Mexico', 'Brazil'].map((to, place) => [from, to, 1 + ((3 * at + place) % 5)]),
      ),
    },
  ],
])

export const serviceSample = (type: unknown): Sample => samples.get(type) ?? series
