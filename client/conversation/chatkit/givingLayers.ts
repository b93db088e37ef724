// The pages that send and open coins and gifts. Each loads on its first use.
import { defineAsyncComponent } from 'vue'

export const StarSendPage = defineAsyncComponent(() => import('./coins/StarSendPage.vue'))
export const ZqStarOpenPage = defineAsyncComponent(() => import('./coins/ZqStarOpenPage.vue'))
export const GiftTakeoutPanel = defineAsyncComponent(() => import('./gifts/GiftTakeoutPanel.vue'))
