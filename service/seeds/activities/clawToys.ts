/** The machine writes a toy's name in its colour on white, so the colours are dark enough to read. */
export const clawToys = {
  bear: { name: '泰迪小熊', icon: '🧸', color: '#9a5f24' },
  chick: { name: '绒绒小鸡', icon: '🐥', color: '#8f6500' },
  penguin: { name: '摇摆企鹅', icon: '🐧', color: '#55698c' },
  unicorn: { name: '彩虹小马', icon: '🦄', color: '#8450b5' },
  frog: { name: '呱呱青蛙', icon: '🐸', color: '#3c7a30' },
  whale: { name: '喷水鲸鱼', icon: '🐳', color: '#2d6ca8' },
  dino: { name: '长颈恐龙', icon: '🦕', color: '#227563' },
}

export type ClawToy = keyof typeof clawToys

/** Its path in the object storage. */
export const toyPicture = (toy: string) => `activity-plaza/toys/${toy}.webp`
