// The invented town: its position on the earth and its streets. The map, the search for addresses and the town's shops
// use them.

export interface Position {
  lat: number
  lng: number
}

/** Metres east and north of the town's centre. */
export type Place = readonly [east: number, north: number]

export interface Street {
  name: string
  line: readonly Place[]
}

export const TOWN = {
  name: 'Borgochiaro',
  province: 'BC',
  postalCode: '00010',
  /** The position of the market square. */
  centre: { lat: 44.5, lng: 10.5 },
} as const

/** The river south of the old town. "Via dei Mulini" runs along it. */
export const RIVER: readonly Place[] = [
  [-3000, -320],
  [-1400, -640],
  [-700, -590],
  [-300, -650],
  [200, -640],
  [760, -570],
  [1500, -760],
  [3000, -620],
]

/** The outline of the built-up area. */
export const BUILT_UP: readonly Place[] = [
  [-660, 520],
  [-250, 560],
  [600, 570],
  [700, 380],
  [900, 470],
  [960, 330],
  [700, 250],
  [690, 60],
  [720, -430],
  [650, -500],
  [200, -570],
  [-300, -585],
  [-740, -510],
  [-700, -80],
  [-690, 300],
]

/** The outlines of the parks. */
export const PARKS: readonly (readonly Place[])[] = [
  [
    [225, 175],
    [405, 180],
    [405, 305],
    [225, 300],
  ],
  [
    [-625, -315],
    [-440, -315],
    [-440, -480],
    [-625, -455],
  ],
]

/** The longest streets come first. They lead out of the town, where a delivery costs more or isn't possible. */
export const STREETS: readonly Street[] = [
  {
    name: 'Strada del Colle',
    line: [
      [-600, 470],
      [-1000, 760],
      [-1350, 1350],
      [-2000, 1800],
      [-2300, 2500],
    ],
  },
  {
    name: 'Strada della Valle',
    line: [
      [700, -470],
      [1300, -620],
      [1900, -1100],
      [2900, -1400],
    ],
  },
  {
    name: 'Corso Italia',
    line: [
      [-1100, -60],
      [-640, -20],
      [0, 0],
      [620, 15],
      [1100, 90],
    ],
  },
  {
    name: 'Via Roma',
    line: [
      [0, 500],
      [0, 0],
      [10, -535],
    ],
  },
  {
    name: 'Via Garibaldi',
    line: [
      [-640, -300],
      [0, -310],
      [620, -290],
    ],
  },
  {
    name: 'Via Mazzini',
    line: [
      [-640, 290],
      [0, 310],
      [620, 330],
    ],
  },
  {
    name: 'Via dei Mulini',
    line: [
      [-700, -480],
      [-300, -545],
      [200, -530],
      [700, -470],
    ],
  },
  {
    name: 'Viale dei Tigli',
    line: [
      [-600, 470],
      [0, 500],
      [560, 520],
    ],
  },
  {
    name: 'Via della Stazione',
    line: [
      [-600, 470],
      [-640, 290],
      [-640, -300],
      [-700, -480],
    ],
  },
  {
    name: "Via dell'Ospedale",
    line: [
      [560, 520],
      [620, 330],
      [620, -290],
      [700, -470],
    ],
  },
  {
    name: 'Via Verdi',
    line: [
      [-420, 480],
      [-420, -525],
    ],
  },
  {
    name: 'Via Cavour',
    line: [
      [420, 515],
      [420, -505],
    ],
  },
  {
    name: 'Via Dante',
    line: [
      [-210, 490],
      [-210, -543],
    ],
  },
  {
    name: 'Via Leopardi',
    line: [
      [210, 507],
      [210, -530],
    ],
  },
  {
    name: 'Via dei Fornai',
    line: [
      [-420, -150],
      [0, -155],
      [420, -145],
    ],
  },
  {
    name: 'Via San Marco',
    line: [
      [-420, 150],
      [0, 155],
      [420, 165],
    ],
  },
  {
    name: 'Via degli Orti',
    line: [
      [620, 330],
      [820, 420],
      [1150, 430],
    ],
  },
  {
    name: 'Via del Ponte',
    line: [
      [10, -535],
      [0, -700],
      [-80, -900],
    ],
  },
  {
    name: 'Piazza del Mercato',
    line: [
      [-60, 50],
      [60, 50],
      [60, -50],
      [-60, -50],
      [-60, 50],
    ],
  },
  {
    name: 'Vicolo del Pozzo',
    line: [
      [-210, 75],
      [-100, 85],
      [-100, 152],
    ],
  },
  {
    name: 'Vicolo Stretto',
    line: [
      [100, -153],
      [110, -80],
      [210, -75],
    ],
  },
]
