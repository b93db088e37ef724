export const clawToys = {
  bear: { name: '泰迪小熊', icon: '🧸', color: '#b97a3c' },
  chick: { name: '绒绒小鸡', icon: '🐥', color: '#c08a1c' },
  penguin: { name: '摇摆企鹅', icon: '🐧', color: '#6f83a3' },
  unicorn: { name: '彩虹小马', icon: '🦄', color: '#a273cc' },
  frog: { name: '呱呱青蛙', icon: '🐸', color: '#579a4a' },
  whale: { name: '喷水鲸鱼', icon: '🐳', color: '#4a88c2' },
  dino: { name: '长颈恐龙', icon: '🦕', color: '#3f9a86' },
}

export type ClawToy = keyof typeof clawToys

/** Its path in the object storage. */
export const toyPicture = (toy: string) => `activity-plaza/toys/${toy}.webp`
