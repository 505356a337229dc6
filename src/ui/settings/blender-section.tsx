import type { BlenderInstallState } from '../../shared/blender.ts'
import {
  cancelBlenderInstall,
  removeBlender,
  startBlenderInstall,
  useBlenderInstall,
} from '../base/blender/blender-install.ts'
import { describeBlenderInstall } from '../base/blender/install-words.ts'
import { Button } from '../controls/button.tsx'
import { ProgressBar } from '../controls/progress-bar.tsx'
import { SettingsRow, SettingsSection } from '../controls/rows.tsx'
import styles from './sections.module.css'

type SupportedInstall = Exclude<BlenderInstallState, { state: 'unsupported' }>

export function BlenderSection() {
  const install = useBlenderInstall()
  return install && install.state !== 'unsupported' && <BlenderInstallCard install={install} />
}

function rowOf(install: SupportedInstall): { label: string; action?: { label: string; run: () => void } } {
  const copy = describeBlenderInstall(install)
  const progressLabel = [copy?.title, copy?.detail].filter(Boolean).join(' · ')
  switch (install.state) {
    case 'ready':
      return { label: 'Installed', action: { label: 'Remove', run: removeBlender } }
    case 'error':
      return { label: install.message, action: { label: 'Try again', run: startBlenderInstall } }
    case 'downloading':
      return { label: progressLabel, action: { label: 'Cancel', run: cancelBlenderInstall } }
    case 'installing':
      return { label: progressLabel }
    case 'not-installed':
      return install.partialBytes
        ? { label: progressLabel, action: { label: 'Resume', run: startBlenderInstall } }
        : { label: 'Not added yet', action: { label: 'Download', run: startBlenderInstall } }
  }
}

export function BlenderInstallCard({ install }: { install: SupportedInstall }) {
  const { label, action } = rowOf(install)
  const progress = describeBlenderInstall(install)?.progress
  return (
    <SettingsSection title="3D modeling">
      <div>
        <SettingsRow label={label} hint="Lets the agent build custom models, textures, rigs and effects.">
          {action && <Button onClick={action.run}>{action.label}</Button>}
        </SettingsRow>
        {progress !== undefined && (
          <div className={styles.progress}>
            <ProgressBar label="3D modeling download" value={progress} />
          </div>
        )}
      </div>
    </SettingsSection>
  )
}
