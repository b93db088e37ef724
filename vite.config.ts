import { readdirSync, rmSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { getRequestListener } from '@hono/node-server'
import vue from '@vitejs/plugin-vue'
import icons from 'unplugin-icons/vite'
import type { Plugin, RunnableDevEnvironment } from 'vite'
import { defineConfig } from 'vitest/config'
import { loadEnvFile } from './service/envFile.ts'
import { startOrExplain } from './service/wrongSetting.ts'
import { emojiPictures } from './tools/art/emojiPlugin.ts'
import { chunkGroups, recordSizes } from './tools/chunks.ts'
import { detectorFiles } from './tools/detectorFiles.ts'
import { writeNotices } from './tools/notices/notices.ts'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const built = process.env.DIST ?? 'dist'

// Vite itself would look for the file beside the pages. Unit tests expect the defaults.
if (!process.env.VITEST) startOrExplain(() => loadEnvFile(process.env, 'VITE_'))

/** Outlives a change of this file. Vite then starts the next server first, and both need the data folder. */
const running = globalThis as { endService?: () => void }

/** `npm run dev`: the service answers inside vite's own server and follows its sources. */
function serviceInDev(): Plugin {
  let fill = (page: string) => page
  return {
    name: 'service-in-dev',
    apply: (_config, { command, mode }) => command === 'serve' && mode !== 'test',
    // In a browser the "../" of a page ends at the root of the server, and its scripts lie above that
    transformIndexHtml: {
      order: 'pre',
      handler: (page) =>
        fill(page).replaceAll(/="(\.\.\/)+/g, `="/@fs${new URL('client/', import.meta.url).pathname}`),
    },
    async configureServer(server) {
      const { runner } = server.environments.service as RunnableDevEnvironment
      const load = <T>(path: string) => runner.import<T>(here(path))
      const { openService } = await load<typeof import('./service/openService.ts')>('service/openService.ts')
      const { writerNotice } = await load<typeof import('./service/engines/endpoints.ts')>(
        'service/engines/endpoints.ts',
      )
      const explained = await load<typeof import('./service/wrongSetting.ts')>('service/wrongSetting.ts')
      running.endService?.()
      const service = explained.startOrExplain(() => openService(loadEnvFile(process.env)))
      console.log(writerNotice(service.settings.models.text))
      const { withAddresses } = await load<typeof import('./service/pages.ts')>('service/pages.ts')
      fill = (page) => withAddresses(page, service.settings)
      let stopJobs = () => {}
      let isOpen = true
      running.endService = () => {
        if (!isOpen) return
        isOpen = false
        stopJobs()
        service.store.close()
      }
      server.httpServer?.once('close', running.endService)
      // One app until its sources change, since it remembers the requests that are under way
      let made:
        | { by: unknown; app: { fetch: (request: Request) => Response | Promise<Response> } }
        | undefined
      const answer = getRequestListener(
        async (request) => {
          const { createApp } = await load<typeof import('./service/app.ts')>('service/app.ts')
          const { scheduler } = await load<typeof import('./service/scheduler.ts')>('service/scheduler.ts')
          if (made?.by !== createApp) {
            made = { by: createApp, app: createApp(service) }
            stopJobs()
            stopJobs = scheduler(service).start()
          }
          return made.app.fetch(request)
        },
        {
          errorHandler: (failure) => {
            const text = failure instanceof Error ? failure.stack : String(failure)
            console.error(text)
            return new Response(text, { status: 500 })
          },
        },
      )
      server.middlewares.use((request, response, next) => {
        if (/^\/(api|outside)\//.test(request.url ?? '')) void answer(request, response)
        else next()
      })
    },
  }
}

/** Every page of the client lies in its pages folder and keeps its address when built. */
const pages = readdirSync(here('client/pages'), { recursive: true, encoding: 'utf8' })
  .filter((name) => name.endsWith('.html'))
  .map((name) => here(`client/pages/${name}`))

/** Unit tests run beside the type check and the build, which can keep them waiting for a processor. */
const testTimeout = 30_000

export default defineConfig({
  root: here('client/pages'),
  publicDir: here('client/public'),
  cacheDir: here('node_modules/.vite'),
  plugins: [
    vue({ features: { optionsAPI: Boolean(process.env.VITEST) } }),
    icons({ compiler: 'vue3', scale: 1, defaultClass: 'icon' }),
    emojiPictures([here('client'), here('service')]),
    detectorFiles(),
    serviceInDev(),
    recordSizes(here(`${built}/sizes.json`)),
    writeNotices(),
  ],
  optimizeDeps: {
    include: ['vue', 'vue-router', 'idb', 'dompurify', '@ricky0123/vad-web/dist/real-time-vad'],
  },
  server: {
    port: Number(process.env.PORT || 8080),
    fs: { allow: ['client', 'contract', 'node_modules'].map(here) }, // Not the data folder
  },
  test: {
    projects: [
      {
        extends: true,
        root: here('.'),
        test: {
          name: 'client',
          include: ['client/**/*.test.ts', 'contract/**/*.test.ts'],
          environment: 'happy-dom',
          env: { TZ: 'Asia/Shanghai' }, // Local midnight isn't that of UTC
          testTimeout,
          // One DOM for each worker, not for each file: six times as fast. So every test puts back what it replaced.
          isolate: false,
          restoreMocks: true,
          unstubGlobals: true,
          unstubEnvs: true,
          setupFiles: [here('tools/clientTests.ts')],
        },
      },
      {
        extends: true,
        root: here('.'),
        test: {
          // The client's modules and the service's together, without a browser
          name: 'both',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          testTimeout,
          unstubGlobals: true,
        },
      },
      {
        root: here('.'),
        test: {
          name: 'service',
          include: ['service/**/*.test.ts', 'tools/**/*.test.ts'],
          environment: 'node',
          testTimeout,
        },
      },
    ],
  },
  environments: {
    client: {
      build: {
        outDir: here(`${built}/client`),
        emptyOutDir: true,
        // The service is on the same device: lists of what to preload would cost more bytes than they save time
        modulePreload: false,
        chunkSizeWarningLimit: 700, // The 3D book's library; screens are held to their limits by tools/sizes.mjs
        rolldownOptions: {
          input: pages,
          checks: { pluginTimings: false },
          preserveEntrySignatures: false,
          output: {
            codeSplitting: chunkGroups(pages),
            // The route table names every style sheet of every screen
            assetFileNames: ({ names }) =>
              names[0]?.endsWith('.css') ? 'assets/[hash].css' : 'assets/[name]-[hash][extname]',
          },
        },
      },
    },
    service: {
      consumer: 'server',
      build: {
        outDir: here(`${built}/service`),
        emptyOutDir: true,
        target: 'node20',
        copyPublicDir: false,
        rolldownOptions: {
          input: ['service/main.ts', 'service/operator.ts', 'service/engines/ocrWorker.js'].map(here),
          checks: { pluginTimings: false },
          output: { entryFileNames: '[name].js' },
        },
      },
    },
  },
  builder: {
    async buildApp(builder) {
      rmSync(here(`${built}/open-routes`), { recursive: true, force: true }) // The tests' variant is outdated now
      const { client, service } = builder.environments
      if (client && service) await Promise.all([builder.build(client), builder.build(service)])
    },
  },
})
